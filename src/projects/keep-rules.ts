/**
 * Rules for the user's own looks, styles, tags and colours, for page and core. Only the form and size of a look are
 * checked here. Its values are checked when it is applied to a clip.
 */
import { isValidId } from '#shared/ids.ts';
import type { Design, TitleBlock } from '#shared/project/project-types.ts';
import { asRecord, isText } from '#shared/record.ts';

export const MAX_TEXT_STYLES = 24;
/** The most styles of each kind. */
export const MAX_STYLES = 24;
const MAX_LOOK_BYTES = 65_536;
const MAX_STYLE_LOOK_BYTES = 4096;
const MAX_THUMB_CHARS = 65_536;
export const MAX_PROJECT_TAGS = 5;
const MAX_TAG_CHARS = 12;
export const MAX_TAGGED_PROJECTS = 1000;
export const MAX_SPOTS = 200;
const MAX_SPOT_SECONDS = 86_400;
export const MAX_FAVORITE_COLORS = 12;

const MAX_STYLE_NAME_CHARS = 40;
const MAX_FONT_NAME_CHARS = 64;
const MAX_LINE_WIDTH = 40;
const MAX_TEXT_SIZE = 400;

/** Whether a style contains a field. Texts and positions stay with the project. */
const IS_IN_STYLE: {
  title: Record<keyof TitleBlock, boolean>;
  caption: Record<Extract<keyof Design, `caption${string}`> | 'backgroundStrength', boolean>;
} = {
  title: {
    mode: false,
    line1: false,
    line2: false,
    line3: false,
    line1Color: true,
    line2Color: true,
    line3Color: true,
    boxColor: true,
    line2BoxColor: true,
    tagColor: false,
    size: true,
    line1Size: true,
    line2Size: true,
    line3Size: true,
    fontPreset: true,
    line1FontPreset: true,
    line2FontPreset: true,
    line3FontPreset: true,
    fontFamily: true,
    boxOn: true,
    shadowBlur: true,
    letterSpacing: true,
    lineSpacing: false,
    scale: true,
    fit: true,
    bold: true,
    italic: true,
    underline: true,
    positionPreset: false,
    align: true,
    background: true,
    offsetX: false,
    offsetY: false,
    outline: true,
    outline2: true,
    outline3: true,
    glow: true,
    shadow: true,
  },
  caption: {
    captionStyle: true,
    captionFontPreset: true,
    captionFontFamily: true,
    captionScale: true,
    captionOffsetY: false,
    captionLineMode: false,
    captionBackground: true,
    captionLetterSpacing: true,
    captionLineSpacing: true,
    captionBold: true,
    captionItalic: true,
    captionUnderline: true,
    captionWordTint: true,
    captionAnimation: true,
    captionAnimationColor: true,
    captionColor: true,
    captionBoxColor: true,
    captionAlign: true,
    captionShadow: true,
    captionOutlines: true,
    captionBilingual: false,
    backgroundStrength: true,
  },
};

const chosenIn = (fields: Record<string, boolean>) => Object.keys(fields).filter((key) => fields[key]);

/** The fields that a style contains. */
export const STYLE_KEYS = { title: chosenIn(IS_IN_STYLE.title), caption: chosenIn(IS_IN_STYLE.caption) };

export type StyleKind = keyof typeof STYLE_KEYS;

/** The look with which every new project starts: a part of a clip's design. */
export type KeptLook = Record<string, unknown>;

interface TextLook {
  color: string;
  box?: string;
  outline?: { color: string; width: number };
  shadow?: { color: string; depth: number };
  bold?: boolean;
  italic?: boolean;
  size?: number;
  fontPreset?: string;
  fontFamily?: string;
}

export interface TextStyle {
  id: string;
  name: string;
  look: TextLook;
}

export interface MyStyle {
  id: string;
  name: string;
  look: Record<string, unknown>;
  /** A small PNG as a data address. */
  thumb?: string;
}

/** The place in a project where the user left the editor. */
export interface LastSpot {
  clipId: string;
  /** The playhead in source seconds. */
  playhead: number;
  tab: string;
}

type Test = (value: unknown) => boolean;

const isFlag: Test = (value) => typeof value === 'boolean';
const isColor: Test = (value) => isText(value) && /^(#[0-9a-fA-F]{6}|[a-z]{2,12})$/.test(value);
const isName =
  (maxChars: number): Test =>
  (value) =>
    isText(value) && value.length <= maxChars && !/[\r\n\t{}\\,]/.test(value);
const isFontName: Test = (value) => value !== '' && isName(MAX_FONT_NAME_CHARS)(value);
const isAmount =
  (max: number): Test =>
  (value) =>
    Number.isFinite(value) && (value as number) >= 0 && (value as number) <= max;

const jsonBytes = (value: unknown) => new TextEncoder().encode(JSON.stringify(value)).length;

/** The record's fields without undefined ones, since these aren't stored in the file. */
const fieldsOf = (record: Record<string, unknown> | null) =>
  Object.entries(record ?? {}).filter(([, value]) => value !== undefined);

/** Whether all keys are known and have valid values. */
function fits(value: unknown, tests: Readonly<Record<string, Test>>): boolean {
  const record = asRecord(value);
  return (
    record !== null &&
    fieldsOf(record).every(([key, field]) => Object.hasOwn(tests, key) && tests[key]!(field))
  );
}

/** Like `fits`, but no key may be missing. */
const isExactly =
  (tests: Readonly<Record<string, Test>>): Test =>
  (value) =>
    fits(value, tests) && fieldsOf(asRecord(value)).length === Object.keys(tests).length;

const TEXT_LOOK: Readonly<Record<keyof TextLook, Test>> = {
  color: isColor,
  box: isColor,
  outline: isExactly({ color: isColor, width: isAmount(MAX_LINE_WIDTH) }),
  shadow: isExactly({ color: isColor, depth: isAmount(MAX_LINE_WIDTH) }),
  bold: isFlag,
  italic: isFlag,
  size: (value) => value !== 0 && isAmount(MAX_TEXT_SIZE)(value),
  fontPreset: isFontName,
  fontFamily: isFontName,
};

const isSpot = isExactly({
  clipId: isValidId,
  playhead: isAmount(MAX_SPOT_SECONDS),
  tab: (value) => isText(value) && /^[a-z]{1,16}$/.test(value),
});

export function isKeptLook(value: unknown): value is KeptLook {
  const look = asRecord(value);
  return look !== null && look.layers === undefined && jsonBytes(look) <= MAX_LOOK_BYTES;
}

export function isTextStyle(value: unknown): value is TextStyle {
  const style = asRecord(value);
  const look = asRecord(style?.look);
  return isNamed(style) && look?.color !== undefined && fits(look, TEXT_LOOK);
}

export function isStyleKind(value: unknown): value is StyleKind {
  return isText(value) && Object.hasOwn(STYLE_KEYS, value);
}

export function isMyStyle(kind: StyleKind, value: unknown): value is MyStyle {
  const style = asRecord(value);
  return (
    isNamed(style) && isStyleLook(kind, style?.look) && (style?.thumb === undefined || isThumb(style.thumb))
  );
}

function isNamed(style: Record<string, unknown> | null): boolean {
  return isValidId(style?.id) && isName(MAX_STYLE_NAME_CHARS)(style?.name);
}

function isStyleLook(kind: StyleKind, value: unknown): boolean {
  const look = asRecord(value);
  const keys: readonly string[] = STYLE_KEYS[kind];
  const fields = fieldsOf(look);
  return (
    fields.length > 0 &&
    fields.every(
      ([key, field]) =>
        keys.includes(key) && field !== null && (key === 'captionOutlines' || !Array.isArray(field)),
    ) &&
    jsonBytes(look) <= MAX_STYLE_LOOK_BYTES
  );
}

function isThumb(value: unknown): boolean {
  return (
    isText(value) && value.length <= MAX_THUMB_CHARS && /^data:image\/png;base64,[A-Za-z0-9+/=]+$/.test(value)
  );
}

export function isLastSpot(value: unknown): value is LastSpot {
  return isSpot(value);
}

/**
 * Whether the value is a valid tag, without the "#" that screens add. Tags can't look like file paths, because these
 * would keep library files from being deleted.
 */
export function isTag(value: unknown): value is string {
  return (
    isText(value) &&
    value.length >= 1 &&
    value.length <= MAX_TAG_CHARS &&
    value === value.trim() &&
    value === value.normalize('NFC') &&
    !/[/\\{}[\],"#\u0000-\u001f]/.test(value)
  );
}

/** The colour in lower case, as it is stored; null for an invalid one. */
export function favoriteColorOf(value: unknown): string | null {
  return isText(value) && /^#[0-9a-fA-F]{6}$/.test(value) ? value.toLowerCase() : null;
}
