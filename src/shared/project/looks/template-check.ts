// Checks stored templates. Other than the cleaning of a clip's design it corrects nothing: a template is valid or not.
import { isValidId } from '../../ids.ts';
import { asRecord } from '../../record.ts';
import { cappedText, designFields, isPauseAuto, titleFields } from '../checks/design-normalize.ts';
import { anyNumber, between, type Clean, flag, integer, oneOf, onlyTrue, text } from '../checks/fields.ts';
import * as limits from '../editor-limits.ts';
import { LAYER_KIND_KEYS } from '../layers/layer-kinds.ts';
import * as types from '../project-types.ts';
import { CLIP_KEYS, type Template } from './templates.ts';

export const MAX_TEMPLATES = 200;
export const MAX_TEMPLATE_NAME = 40;
const MAX_ASSET_PATH = 4096;
const MAX_PINNED_JSON = 65_536;
const MAX_DIRECTION_ROWS = 40;
const MAX_DIRECTION_JSON = 16_384;

/** Returns null for an invalid value. */
type Rule = Clean<unknown>;
type Rules = Readonly<Record<string, Rule>>;

const when =
  (test: (value: unknown) => boolean): Rule =>
  (value) =>
    test(value) ? value : null;
const passes = (rule: Rule, value: unknown) => rule(value) !== null;

/**
 * The name of the first field with an invalid value. Fields without a rule are invalid, too, unless the record is
 * `open`.
 */
function wrongMember(record: object, rules: Rules, open = false): string | undefined {
  return Object.entries(record).find(
    ([key, value]) =>
      value !== undefined && (Object.hasOwn(rules, key) ? !passes(rules[key]!, value) : !open),
  )?.[0];
}

const recordWith = (rules: Rules, required: readonly string[] = [], open = false): Rule =>
  when((value) => {
    const record = asRecord(value);
    return (
      record !== null &&
      required.every((key) => record[key] !== undefined) &&
      wrongMember(record, rules, open) === undefined
    );
  });
const openRecord = (rules: Rules, required: readonly string[] = []) => recordWith(rules, required, true);
const rowsOf = (row: Rule, min: number, max: number): Rule =>
  when(
    (value) =>
      Array.isArray(value) &&
      value.length >= min &&
      value.length <= max &&
      value.every((each) => passes(row, each)),
  );

const color = when(types.isColor);
const assetPath = text(1, MAX_ASSET_PATH);
const isTooLong = (value: unknown, max: number) => JSON.stringify(value).length > max;

const titleLine = (line: types.TitleLine) => text(0, limits.MAX_TITLE_LINE_CHARS[line]);
const framePart = recordWith({
  zoom: between(types.MIN_VIDEO_ZOOM, types.MAX_VIDEO_ZOOM),
  alignX: between(0, 100),
  alignY: between(0, 100),
});
const card = recordWith({
  round: onlyTrue,
  soft: onlyTrue,
  titleRoom: onlyTrue,
  border: (value) => (value === 'auto' ? value : color(value)),
  frame: oneOf(types.CARD_FRAMES),
});
const picture = openRecord({ path: text(), dim: anyNumber }, ['path', 'dim']);

/**
 * The rules for a clip's design, with stricter ones where those would correct a value or accept data of a single clip.
 */
const DESIGN_RULES: Rules = {
  ...Object.fromEntries(Object.entries(designFields).filter(([key]) => !types.isMemberOf(CLIP_KEYS, key))),
  pauseAuto: when((value) => isPauseAuto(value)),
  videoCard: when((value) => passes(card, value) && Object.keys(value!).length > 0),
  dualFrame: recordWith(
    { split: between(types.MIN_DUAL_SPLIT, types.MAX_DUAL_SPLIT), top: framePart, bottom: framePart },
    ['split', 'top', 'bottom'],
  ),
  background: (value) => (asRecord(value)?.kind === 'image' ? picture : designFields.background)(value),
  captionOutlines: rowsOf(titleFields.outline, 0, Number.POSITIVE_INFINITY),
  title: recordWith(
    { ...titleFields, line1: titleLine('line1'), line2: titleLine('line2'), line3: titleLine('line3') },
    ['mode'],
  ),
  brand: recordWith({
    name: text(0, limits.MAX_BRAND_CHARS),
    cta: text(),
    markPath: assetPath,
    placement: oneOf(types.BRAND_PLACEMENTS),
    size: oneOf(types.BRAND_SIZES),
    color: when(types.isBrandColor),
    markPx: integer(...types.BRAND_MARK_PX),
    namePx: integer(...types.BRAND_NAME_PX),
    nameFont: when((value) => text(1, limits.MAX_FONT_NAME_CHARS)(value)?.match(/^\S+(?: \S+)*$/) != null),
    nameColor: color,
  }),
  intro: recordWith({ videoPath: assetPath }, ['videoPath']),
  outro: recordWith(
    {
      enabled: flag,
      message: text(0, limits.MAX_OUTRO_CHARS),
      contact: text(0, limits.MAX_OUTRO_CHARS),
      accentColor: color,
      videoPath: assetPath,
    },
    ['enabled'],
  ),
  thumbnail: recordWith({ enabled: flag }, ['enabled']),
};

/** Null for a valid design, an empty text for a value that is no record, else the first invalid key. */
export function designSubsetProblem(value: unknown): string | null {
  const design = asRecord(value);
  if (!design) return '';
  const content = ['layers', 'narration', 'translation'].find((key) => design[key] !== undefined);
  return content ?? wrongMember(design, DESIGN_RULES) ?? null;
}

const pinnedRow = openRecord(
  { id: text(1, 64), kind: oneOf(LAYER_KIND_KEYS), from: between(0, Number.MAX_VALUE), to: anyNumber },
  ['id', 'kind', 'from', 'to'],
);
const pinnedRows = rowsOf(
  when((row) => passes(pinnedRow, row) && (row as types.Layer).to > (row as types.Layer).from),
  1,
  types.MAX_LAYERS,
);
const word = text(1, 40);
const directionRows = (rules: Rules) =>
  rowsOf(openRecord({ kind: word, label: word, ...rules }, ['kind']), 0, MAX_DIRECTION_ROWS);

const templateRule = openRecord(
  {
    id: when(isValidId),
    name: text(1),
    builtIn: flag,
    design: when((design) => designSubsetProblem(design) === null),
    pinnedLayers: when((rows) => passes(pinnedRows, rows) && !isTooLong(rows, MAX_PINNED_JSON)),
    tag: oneOf(types.TEMPLATE_TAGS),
    source: openRecord({ kind: oneOf(['link']), url: text(1, 512), channel: text(1, 64) }, ['kind', 'url']),
    elements: directionRows({ cue: word }),
    motions: directionRows({ target: oneOf(['caption', 'title', 'element']) }),
    timing: openRecord({ leadSeconds: between(-5, 5), cutSeconds: between(0, 60), emphasis: word }),
  },
  ['id', 'name', 'builtIn', 'design'],
);

export function isTemplateShape(value: unknown): value is Template {
  if (!passes(templateRule, value)) return false;
  const { source, elements, motions, timing } = value as Template;
  return !isTooLong([source, elements, motions, timing], MAX_DIRECTION_JSON);
}

const LINE_BREAKERS = /[\p{Cc}\u2028\u2029]/gu;

export function isTemplateName(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    value.length <= MAX_TEMPLATE_NAME &&
    value.trim() !== '' &&
    value.search(LINE_BREAKERS) < 0
  );
}

/** Cleans a name that the user typed. The result may be empty. */
export const cleanTemplateName = (typed: string, max = MAX_TEMPLATE_NAME): string =>
  cappedText(max)(typed.replace(LINE_BREAKERS, ' ').trim())!.trim();

/** Removes an unknown tag, so that a template from a newer version can still be used. */
export function withoutBadTag(value: unknown): unknown {
  const record = asRecord(value);
  if (!record || record.tag === undefined || types.isMemberOf(types.TEMPLATE_TAGS, record.tag)) return value;
  const { tag: _, ...rest } = record;
  return rest;
}
