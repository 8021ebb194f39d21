// Finds the place where the title is least in the way, by asking the writer of the film's texts where each would put them.
import type { Box } from '#geometry/crop-framing.ts';
import { roundTo } from '#shared/numbers.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Clip, Project, TitleSpot } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageTextRects, TextRect } from '#subtitles/stage/stage-text-rects.ts';
import { TITLE_SPOTS } from '#ui/features/looks/title-looks.ts';
import { COVERED, textRectSummary } from '#ui/features/stage/chrome/chrome-layouts.ts';
import { firstCuts } from '#ui/features/stage/known-faces.ts';

interface TitlePlaceOption {
  /** Empty: where the title's look has it. */
  spot: TitleSpot;
  /** The captions' nudge that goes with it. */
  captionOffsetY: number;
  /** Fractions of the frame. */
  title: TextRect;
  captions: TextRect | null;
}
type RectsOf = (payload: RenderPayload) => Promise<StageTextRects | null | undefined>;

/** Where a speaker's face is in most videos. */
const USUAL_FACE: TextRect = { x: 0.3, y: 0.33, w: 0.4, h: 0.24 };
/** `platform`: the title stands under a platform's own texts. `moved`: captions leave the place that the user gave them. */
const WEIGHTS = { caption: 3, face: 1, moved: 0.3, platform: 0.2 };
/** So much of a head is hair: a title that only touches it stays where it is. */
const MAX_TOUCHED = 0.12;

/** Below the middle a title can go down to the captions. */
const SPOTS: readonly TitleSpot[] = [
  { positionPreset: TITLE_SPOTS.top },
  ...[0, 15, 30, 45].map((offsetY) => ({ positionPreset: TITLE_SPOTS.middle, offsetY })),
  { positionPreset: TITLE_SPOTS.bottom },
];

/** Null when a place shows no title. */
async function measured(
  base: RenderPayload,
  spots: readonly TitleSpot[],
  rectsOf: RectsOf,
): Promise<TitlePlaceOption[] | null> {
  const options: TitlePlaceOption[] = [];
  for (const spot of spots) {
    const { positionPreset = base.textPositionPreset, offsetY = 0 } = spot;
    const title = spot.positionPreset ? { ...base.title!, positionPreset, offsetY } : base.title!;
    const rects = await rectsOf({ ...base, textPositionPreset: positionPreset, title });
    const shown = textRectSummary(rects);
    if (!shown?.title) return null;
    const { captionOffsetY = 0 } = base;
    options.push({ spot, captionOffsetY, title: shown.title, captions: shown.caption });
  }
  return options;
}

/** Those that leave the captions where the user put them come first. */
export async function measureTitlePlaceOptions(
  base: RenderPayload,
  rectsOf: RectsOf,
): Promise<TitlePlaceOption[] | null> {
  if (!base.title) return null;
  const options: TitlePlaceOption[] = [];
  for (const captionOffsetY of new Set([base.captionOffsetY ?? 0, 0])) {
    const more = await measured({ ...base, captionOffsetY }, SPOTS, rectsOf);
    if (!more) return null;
    options.push(...more);
  }
  return options;
}

/** How much of the first lies under the second. */
function hiddenShare(one: Box | null, other: Box | null): number {
  if (!one || !other) return 0;
  const across = Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x);
  const down = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y);
  return (Math.max(0, across) * Math.max(0, down)) / (one.w * one.h);
}

const hiddenFaces = ({ title, captions }: TitlePlaceOption, faces: readonly Box[]) =>
  faces.reduce((sum, face) => sum + hiddenShare(face, title) + hiddenShare(face, captions), 0) / faces.length;

/** The first of those that hide least. `faces`: where each cut shows its face. */
export function bestTitlePlace(
  options: readonly TitlePlaceOption[],
  faces: readonly Box[] = [],
): TitlePlaceOption {
  const seen = faces.length > 0 ? faces : [USUAL_FACE];
  const { top, bottom } = COVERED.none;
  const free = { x: 0, y: top, w: 1, h: 1 - top - bottom };
  const costOf = (option: TitlePlaceOption) =>
    WEIGHTS.caption * hiddenShare(option.title, option.captions) +
    WEIGHTS.face * hiddenFaces(option, seen) +
    WEIGHTS.moved * Number(option.captionOffsetY !== options[0]!.captionOffsetY) +
    WEIGHTS.platform * (1 - hiddenShare(option.title, free));
  const costs = new Map(options.map((option) => [option, roundTo(costOf(option), 3)]));
  return options.reduce((best, option) => (costs.get(option)! < costs.get(best)! ? option : best));
}

// ── By itself ───────────────────────────────────────────────────────────────────────────────────────────

/** Of each cut: enough to see where captions stand. */
const MOST_LINES = 20;

/** The first lines of a clip, without its elements: its texts stand where they do in the whole clip. */
const sketchOf = (clip: Clip): Clip => ({
  ...clip,
  autoTitle: {},
  design: { ...clip.design, layers: [] },
  segments: firstCuts(clip).map((cut) => ({ ...cut, captions: cut.captions.slice(0, MOST_LINES) })),
});

/** Where the title hides none of these faces; empty when it doesn't where its look has it. Null: no title to place. */
export async function freeTitleSpot(
  project: Project,
  clip: Clip,
  faces: readonly Box[],
  rectsOf: RectsOf,
): Promise<TitleSpot | null> {
  const base = buildPayload({ ...project, clips: [sketchOf(clip)] }, clip.id);
  if (base?.title?.mode !== 'fixed') return null;
  if (faces.length === 0) return {};
  const [own] = (await measured(base, [{}], rectsOf)) ?? [];
  if (!own || hiddenFaces(own, faces) <= MAX_TOUCHED) return own ? {} : null;
  const others = await measured(base, SPOTS, rectsOf);
  return others && bestTitlePlace([own, ...others], faces).spot;
}
