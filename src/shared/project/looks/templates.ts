// Templates are looks that are applied to a clip in one step. This file says what a template is, what the clip keeps
// when one is applied, and which ones ship with the application.

import { cappedText } from '../checks/design-normalize.ts';
import { same } from '../checks/fields.ts';
import { joinedLength } from '../cuts/cut-times.ts';
import { MAX_BRAND_CHARS, MAX_OUTRO_CHARS } from '../editor-limits.ts';
import { cleanLayer } from '../layers/clean-layer.ts';
import {
  type Clip,
  type Design,
  type HexColor,
  isBrandColor,
  type Layer,
  MAX_LAYERS,
  roundSeconds,
  type TEMPLATE_TAGS,
  TITLE_LINES,
  type TitleBlock,
} from '../project-types.ts';
import { BUILT_IN_LOOKS } from './built-in-looks.ts';
import {
  areCaptionsHome,
  canCaptionsStay,
  captionHomeOf,
  titleOverVideo,
  withTitleHome,
} from './text-home.ts';

/** The look that a template stores. It has no fields that belong to a single clip. */
export type TemplateDesign = Omit<Design, (typeof CLIP_KEYS)[number]>;

export interface Template {
  /** Templates that ship with the application have ids like "builtin-…". */
  id: string;
  name: string;
  builtIn: boolean;
  design: TemplateDesign;
  /** Layers that the template adds to a clip. They last as long as the clip. */
  pinnedLayers?: Layer[];
  brandSpots?: BrandSpot[];
  tag?: (typeof TEMPLATE_TAGS)[number];
  /**
   * This field and the next three describe the short that the template was read from. They are stored and copied
   * unchanged.
   */
  source?: { kind: 'link'; url: string; channel?: string };
  elements?: { kind: string; label?: string; cue?: string }[];
  motions?: { kind: string; label?: string; target?: 'caption' | 'title' | 'element' }[];
  timing?: { leadSeconds?: number; cutSeconds?: number; emphasis?: string };
}

/** A field of a built-in template that takes the brand's colour. */
interface BrandSpot {
  /** A key of the design, or "title." followed by a key of the title. */
  key: string;
  accepts?: (color: string) => boolean;
}

/** A clip's own content and the orientation of its source. Templates never contain or change these fields. */
export const CLIP_KEYS = [
  'layers',
  'subtitleCover',
  'narration',
  'emphasis',
  'sfx',
  'translation',
  'rotate',
  'mirror',
  'sourceCrop',
  'keepSourceBars',
  'personBlur',
  'faceZoomMax',
  'autoLayout',
] as const satisfies (keyof Design)[];

/** Settings for framing, sound and text that a clip keeps unless the template sets them. */
const KEPT_UNLESS_SET = [
  'aspect',
  'speed',
  'silenceTrimMode',
  'pauseAuto',
  'renderQuality',
  'videoFidelity',
  'videoZoom',
  'videoAlignX',
  'videoAlignY',
  'videoPlace',
  'dualFrame',
  'faceFollow',
  'captionBilingual',
  'translationFontFamily',
  'intro',
  'outro',
  'thumbnail',
  'sourceVolume',
  'removeMusic',
  'musicLevel',
  'voiceEnhance',
  'bgm',
] as const satisfies (keyof Design)[];

/** The look of a new clip, on which the built-in templates are based. */
export const DESIGN_DEFAULTS = {
  layout: 'blur-background',
  captionStyle: 'outline',
  captionFontPreset: 'pretendard-bold',
  speed: 1,
  silenceTrimMode: 'off',
} as const satisfies Design;

export const TITLE_DEFAULTS = {
  mode: 'fixed',
  line1Color: 'white',
  line2Color: 'yellow',
  size: 'normal',
  bold: false,
  italic: false,
  underline: false,
  letterSpacing: 0,
  align: 'center',
  fit: false,
  background: 'none',
} as const satisfies TitleBlock;

export function newClipDesign(): Design {
  return { ...DESIGN_DEFAULTS, aspect: '9:16', captionOffsetY: captionHomeOf(DESIGN_DEFAULTS) };
}

export function without<Record_ extends object, Key extends keyof Record_>(
  record: Record_,
  keys: readonly Key[],
): Omit<Record_, Key> {
  const rest = { ...record };
  for (const key of keys) delete rest[key];
  return rest;
}

export function only<Record_ extends object, Key extends keyof Record_>(
  record: Record_,
  keys: readonly Key[],
): Pick<Record_, Key> {
  return Object.fromEntries(keys.filter((key) => key in record).map((key) => [key, record[key]])) as Pick<
    Record_,
    Key
  >;
}

/** `brandColor` is used when the clip's own brand has no colour yet. */
export function applyTemplate(clip: Clip, template: Template, brandColor?: string): Clip {
  const color = clip.design.brand?.color ?? brandColor;
  const own = clip.design;
  const look = overFrames(designWithBrandSpots(template, color), own);
  const design: Design = {
    ...DESIGN_DEFAULTS,
    ...only(own, KEPT_UNLESS_SET),
    ...without(look as Design, CLIP_KEYS),
    ...only(own, CLIP_KEYS),
  };

  const rule = look.pauseAuto;
  const ran = own.pauseAuto;
  if (rule && ran && rule.overSeconds === ran.overSeconds && rule.keepSeconds === ran.keepSeconds)
    design.pauseAuto = ran;
  const lookTitle = look.title && withTitleHome(look.title, { layout: design.layout }, design);
  const title = mergeTemplateTitle(lookTitle, own.title && withTitleHome(own.title, own, design));
  if (title) design.title = title;
  const captionHome = captionHomeOf({ ...design, positionPreset: title?.positionPreset });
  const staysPlaced = look.captionOffsetY === undefined && canCaptionsStay(clip, captionHome);
  const captionPlace = staysPlaced ? (own.captionOffsetY ?? 0) : captionHome;
  if (look.captionOffsetY === undefined && captionPlace !== 0) design.captionOffsetY = captionPlace;
  if (own.brand || look.brand)
    design.brand = isOfOtherChannel(look, own) ? look.brand : { ...own.brand, ...look.brand };
  if (template.brandSpots && color !== own.brand?.color && isBrandColor(color)) {
    design.brand = { ...design.brand, color: color.toLowerCase() as HexColor };
  }
  if (look.thumbnail) design.thumbnail = { ...own.thumbnail, enabled: look.thumbnail.enabled };
  const rows = (template.pinnedLayers ?? []).map((row) =>
    row.pinned ? row : { ...row, id: `${template.id}-${row.id}` },
  );
  const isMoved = design.captionOffsetY !== own.captionOffsetY;
  const placed = isMoved ? without(clip, ['captionsPlaced']) : clip;
  return { ...placed, design: addPinnedLayers(design, rows, joinedLength(clip)) };
}

/** Whether a look names another channel than the clip. The former one's logo must not stay beside the new name. */
export function isOfOtherChannel({ brand: look }: TemplateDesign, { brand: own }: Design): boolean {
  const field = look?.name && own?.name ? 'name' : 'markPath';
  return Boolean(look?.[field] && own?.[field] && look[field] !== own[field]);
}

/** Two frames cover the look's canvas, so its texts take their places over a video that fills the frame. */
function overFrames(look: TemplateDesign, { dualFrame }: Design): TemplateDesign {
  if (!dualFrame || look.dualFrame || look.layout === 'top-gradient') return look;
  const { title } = look;
  return {
    ...without(look, ['captionOffsetY']),
    layout: 'top-gradient',
    ...(title && { title: titleOverVideo(title) }),
  };
}

function designWithBrandSpots(template: Template, color: string | undefined): TemplateDesign {
  if (!template.builtIn || !template.brandSpots || !isBrandColor(color)) return template.design;
  const brand = color.toLowerCase() as HexColor;
  const design: Design = { ...template.design };
  for (const { key, accepts } of template.brandSpots) {
    if (accepts && !accepts(brand)) continue;
    const [first, field] = key.split('.') as [keyof Design, string | undefined];
    if (field === undefined) Object.assign(design, { [first]: brand });
    else if (design.title) design.title = { ...design.title, [field]: brand };
  }
  return design;
}

/** The template's title style with the clip's words. A clip without words gets the template's whole title. */
function mergeTemplateTitle(
  look: TitleBlock | undefined,
  own: TitleBlock | undefined,
): TitleBlock | undefined {
  if (!look) return own;
  if (!own || TITLE_LINES.every((line) => !own[line]?.trim())) return look;
  return { ...without(look, TITLE_LINES), ...only(own, TITLE_LINES) };
}

/** Adds a template's layers for the whole length of the clip, or updates those that it already has. */
function addPinnedLayers(design: Design, rows: readonly Layer[], length: number): Design {
  if (length <= 0) return design;
  const before = design.layers ?? [];
  let layers = before;
  for (const row of rows) {
    const layer = cleanLayer({ ...row, from: 0, to: roundSeconds(Math.max(0.5, length)) });
    if (!layer) continue;
    const place = layers.findIndex((other) => other.id === layer.id);
    if (place < 0) layers = layers.length < MAX_LAYERS ? [...layers, layer] : layers;
    else if (row.pinned && !same(layers[place], layer)) layers = layers.with(place, layer);
  }
  return layers === before ? design : { ...design, layers };
}

/** Lets pinned layers end with the clip after its length has changed. */
export function stretchPinnedLayers(clip: Clip): Clip {
  const layers = clip.design.layers ?? [];
  if (!layers.some((layer) => layer.pinned)) return clip;
  const to = roundSeconds(joinedLength(clip));
  if (to <= 0 || layers.every((layer) => !layer.pinned || (layer.from === 0 && layer.to === to))) return clip;
  const stretched = layers.map((layer) => (layer.pinned ? { ...layer, from: 0, to } : layer));
  return { ...clip, design: { ...clip.design, layers: stretched } };
}

/**
 * Makes a template from a clip's look. `keepAssets` keeps files of the library, for templates that stay on this
 * computer. Texts and colours are adjusted to the rules of the template store.
 */
export function templateFromDesign(
  design: Design,
  { id, name }: { id: string; name: string },
  { keepAssets = false } = {},
): Template {
  const look: TemplateDesign = without(design, CLIP_KEYS);
  const { thumbnail, brand, outro, intro, pauseAuto, title } = look;
  // Where nothing was chosen, the next clip keeps its own frame and pace.
  const usual = newClipDesign();
  for (const key of ['aspect', 'speed', 'silenceTrimMode'] as const) {
    if (look[key] === usual[key]) delete look[key];
  }
  // Captions that nobody moved take the place that fits the next clip.
  if (areCaptionsHome({ ...look, positionPreset: title?.positionPreset })) delete look.captionOffsetY;
  if (title) look.title = withTitleHome(title, design, { layout: design.layout });
  if (thumbnail) look.thumbnail = { enabled: thumbnail.enabled };
  if (pauseAuto) look.pauseAuto = { overSeconds: pauseAuto.overSeconds, keepSeconds: pauseAuto.keepSeconds };
  if (!keepAssets || !intro?.videoPath) delete look.intro;
  if (brand) {
    const { markPath, name: brandName, ...rest } = brand;
    look.brand = {
      ...rest,
      ...(brandName !== undefined && { name: cappedText(MAX_BRAND_CHARS)(brandName) ?? '' }),
      ...(keepAssets && markPath && { markPath }),
    };
  }
  if (outro) {
    const { videoPath, message, contact, ...rest } = outro;
    look.outro = {
      ...rest,
      ...(message !== undefined && { message: cappedText(MAX_OUTRO_CHARS)(message) ?? '' }),
      ...(contact !== undefined && { contact: cappedText(MAX_OUTRO_CHARS)(contact) ?? '' }),
      ...(keepAssets && videoPath && { videoPath }),
    };
  }
  return { id, name, builtIn: false, design: look };
}

/** The `id` is given without its prefix "builtin-". */
function builtInTemplate(
  id: string,
  name: string,
  design: TemplateDesign,
  extras: Pick<Template, 'pinnedLayers' | 'brandSpots' | 'tag'> = {},
): Template {
  return { id: `builtin-${id}`, name, builtIn: true, design, ...extras };
}

/** The clip's pace is the user's choice, so a template doesn't reset it. */
const LOOK_DEFAULTS = without(DESIGN_DEFAULTS as Design, ['speed', 'silenceTrimMode']);

/** The templates that ship with the application. When a clip is compared with them, the first match counts. */
export const BUILT_IN_TEMPLATES: readonly Template[] = BUILT_IN_LOOKS.map(
  ({ id, name, design, title, ...extras }) =>
    builtInTemplate(
      id,
      name,
      { ...LOOK_DEFAULTS, ...design, title: { ...TITLE_DEFAULTS, ...title } },
      extras,
    ),
);
