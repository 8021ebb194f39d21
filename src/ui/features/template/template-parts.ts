// Decides what a template changes in a clip: its look, everything, or one part. Files that don't exist on this computer
// are left out.
import { MARK_FILE_RE } from '#church/hub/server/records.ts';
import {
  CLIP_KEYS,
  DESIGN_DEFAULTS,
  isOfOtherChannel,
  only,
  type Template,
  without,
} from '#shared/project/looks/templates.ts';
import { areCaptionsHome, withTitleHome } from '#shared/project/looks/text-home.ts';
import type { Design } from '#shared/project/project-types.ts';
import type { LOST_NAMES, PART_NAMES } from './ko-templates.ts';

export type TemplatePart = keyof typeof PART_NAMES;
type Lost = keyof typeof LOST_NAMES;

/** The fields of a look that belong to each part. */
export const PART_KEYS: Record<TemplatePart, RegExp> = {
  title: /^title$/,
  captions: /^(?:caption|emphasis)|^(?:backgroundStrength|maxLineChars|fillCaptionGaps)$/,
  frame: /^(?:aspect|layout|background|video(?:Zoom|Align.|Place|Card)|dualFrame|faceFollow|audioWave)$/,
};

/** Returns the clip's own look with one part of the template's. Texts that nobody has moved get their new places. */
export function partOf(template: Template, part: TemplatePart, own: Design): Template {
  const fields = (design: Design, isOfPart: boolean) =>
    Object.entries(design).filter(([key]) => PART_KEYS[part].test(key) === isOfPart);
  const areHome = areCaptionsHome({ ...own, positionPreset: own.title?.positionPreset });
  const design: Design = Object.fromEntries([
    ...Object.entries(only(own, ['dualFrame'])),
    ...fields(without(own, areHome ? [...CLIP_KEYS, 'captionOffsetY'] : CLIP_KEYS), false),
    ...fields(template.design, true),
  ]);
  if (part !== 'title' && design.title)
    design.title = withTitleHome(design.title, own, { layout: design.layout });
  return { ...without(template, ['pinnedLayers']), design };
}

/** What a template can bring besides its look. */
const BESIDES = [
  'speed',
  'silenceTrimMode',
  'pauseAuto',
  'voiceEnhance',
  'bgm',
  'intro',
  'outro',
] as const satisfies (keyof Design)[];

export function offersDirection({ pinnedLayers, design }: Template): boolean {
  const usual: Design = DESIGN_DEFAULTS;
  const brings = (key: (typeof BESIDES)[number]) =>
    key === 'outro' ? design.outro?.enabled : design[key] !== undefined && design[key] !== usual[key];
  return Boolean(pinnedLayers || BESIDES.some(brings));
}

export const lookOnly = (template: Template): Template => ({
  ...without(template, ['pinnedLayers']),
  design: without(template.design, BESIDES),
});

/** Everything that a template contains. One of another channel also takes off the former one's videos and end card. */
export const wholeFor = (template: Template, own: Design): Template =>
  isOfOtherChannel(template.design, own)
    ? { ...template, design: { intro: undefined, outro: undefined, ...template.design } }
    : template;

/** The files on this computer. Null means that a list couldn't be read; then nothing is left out. */
export interface Present {
  paths: ReadonlySet<string> | null;
  fonts: ReadonlySet<string> | null;
  tracks: ReadonlySet<string> | null;
}

export function withoutLost(whole: Template, { paths, fonts, tracks }: Present) {
  const template = { ...whole, design: structuredClone(whole.design) };
  const { design } = template;
  const lost = new Set<Lost>();
  const isGone = (what: Lost, name: string | undefined, present: Present['paths']) => {
    if (!name || !present || present.has(name)) return false;
    lost.add(what);
    return true;
  };
  const { title, brand, background, outro } = design;
  if (isGone('font', design.captionFontFamily, fonts)) delete design.captionFontFamily;
  if (isGone('font', title?.fontFamily, fonts)) delete title!.fontFamily;
  if (isGone('font', brand?.nameFont, fonts)) delete brand!.nameFont;
  // A church's own logo isn't listed and never deleted.
  const isChurchMark = MARK_FILE_RE.test(brand?.markPath?.split(/[/\\]/).at(-1) ?? '');
  if (!isChurchMark && isGone('logo', brand?.markPath, paths)) delete brand!.markPath;
  if (background?.kind === 'image' && isGone('background', background.path, paths)) delete design.background;
  if (isGone('intro', design.intro?.videoPath, paths)) delete design.intro;
  if (isGone('outro', outro?.videoPath, paths)) delete outro!.videoPath;
  if (isGone('music', design.bgm?.id, tracks)) delete design.bgm;
  template.pinnedLayers &&= template.pinnedLayers.filter(
    (row) => !('path' in row && isGone('layers', row.path, paths)),
  );
  return { template, lost: [...lost] };
}
