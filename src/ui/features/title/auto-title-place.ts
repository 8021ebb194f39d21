// Finds the place where the title covers least, by asking the subtitle renderer for the text positions of each
// candidate.
import type { Box } from '#geometry/crop-framing.ts';
import { roundTo } from '#shared/numbers.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { captionHomeOf, highTitleHome, lowTitleHome } from '#shared/project/looks/text-home.ts';
import { type Clip, type Project, type TitleSpot, WHOLE_TITLE_ROOM } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageTextRects, TextRect } from '#subtitles/stage/stage-text-rects.ts';
import { TITLE_NUDGE_PX } from '#subtitles/titles/title-style.ts';
import { TITLE_SPOTS, titleSpotOf } from '#ui/editor/looks/title-looks.ts';
import { COVERED, isHiddenBy, textRectSummary } from '#ui/features/stage/chrome/chrome-layouts.ts';
import { faceInHead, pictureAreas } from '#ui/features/stage/picture/face-on-frame.ts';
import { firstCuts } from '#ui/features/stage/picture/known-faces.ts';

interface TitlePlaceOption {
  /** Empty for the look's default place. */
  spot: TitleSpot;
  /** The captions' vertical offset for this place. */
  captionOffsetY: number;
  /** In fractions of the frame. */
  title: TextRect;
  captions: TextRect | null;
  /** Whether a platform's own texts cover the title. They lie only on upright videos. */
  isCovered: boolean;
}
type RectsOf = (payload: RenderPayload) => Promise<StageTextRects | null | undefined>;

const GRID_HEIGHT = 1920;
/** Where a speaker's face is in most videos. */
const USUAL_FACE: TextRect = { x: 0.3, y: 0.33, w: 0.4, h: 0.24 };
/**
 * `head`: a head with its hair is hidden. `face`: what lies below the hair is. Even a small share of it can be the mouth.
 * `platform`: the title is covered by a platform's own texts. `moved`: captions leave the place that the user chose.
 * `edge`: the title lies partly on the picture and partly beside it.
 */
const WEIGHTS = { caption: 6, head: 1, face: 3, edge: 1, moved: 0.3, platform: 2 };
/** A title may reach into the picture, or out of it, with this share. */
const MAX_ACROSS = 0.1;
/** The gap between a head and a title beside it, in shares of the frame's width. */
const HEAD_GAP = 0.04;
/** The least room in which a title is kept beside a head, in percent of the frame's width. */
const LEAST_ROOM = 20;
/** The gap between a title and the captions below it, in shares of the frame's height. */
const CAPTION_GAP = 0.01;

/** Where a title may stand at the top of a wide frame. */
const CORNERS = ['title-top-left-caption-bottom', 'title-top-right-caption-bottom'] as const;

/**
 * Candidate places for the title, from top to bottom. A title at the bottom sends the captions to the top, where they
 * look like the title, so the bottom is only for titles that are there already.
 */
const spotsIn = (base: RenderPayload): readonly TitleSpot[] => [
  { positionPreset: TITLE_SPOTS.top, offsetY: highTitleHome(base) },
  ...(base.title?.room ? CORNERS.map((positionPreset) => ({ positionPreset, offsetY: 0 })) : []),
  ...[0, 15, 30, 45].map((offsetY) => ({ positionPreset: TITLE_SPOTS.middle, offsetY })),
  ...(titleSpotOf(base.textPositionPreset, base.layout) === 'bottom'
    ? [{ positionPreset: TITLE_SPOTS.bottom, offsetY: lowTitleHome(base) }]
    : []),
];

/** The lowest place in the middle of the frame: right above the captions. */
function spotAboveCaptions(options: readonly TitlePlaceOption[]): TitleSpot[] {
  const middle = options.find(({ spot }) => spot.positionPreset === TITLE_SPOTS.middle);
  if (!middle?.captions) return [];
  const { spot, title, captions } = middle;
  const down = captions.y - CAPTION_GAP - title.y - title.h;
  const steps = Math.floor((down * GRID_HEIGHT) / TITLE_NUDGE_PX);
  return steps > 0 ? [{ ...spot, offsetY: steps }] : [];
}

async function measuredPlaces(base: RenderPayload, rectsOf: RectsOf): Promise<TitlePlaceOption[] | null> {
  const options = await measured(base, spotsIn(base), rectsOf);
  const lowest = options && (await measured(base, spotAboveCaptions(options), rectsOf));
  return lowest && [...options, ...lowest];
}

/** Returns null when no title is visible at a place. */
async function measured(
  base: RenderPayload,
  spots: readonly TitleSpot[],
  rectsOf: RectsOf,
): Promise<TitlePlaceOption[] | null> {
  const options: TitlePlaceOption[] = [];
  for (const spot of spots) {
    const { positionPreset = base.textPositionPreset } = spot;
    const title = {
      ...base.title!,
      ...(base.title!.room && { room: WHOLE_TITLE_ROOM }),
      ...(spot.positionPreset && { offsetY: 0 }),
      ...spot,
    };
    const rects = await rectsOf({ ...base, textPositionPreset: positionPreset, title });
    const shown = textRectSummary(rects);
    if (!shown?.title) return null;
    const { captionOffsetY = 0 } = base;
    const isCovered = !base.aspect && isHiddenBy(COVERED.none, shown.title);
    options.push({ spot, captionOffsetY, title: shown.title, captions: shown.caption, isCovered });
  }
  return options;
}

/** Candidates that leave the captions in their place come first. */
export async function measureTitlePlaceOptions(
  base: RenderPayload,
  rectsOf: RectsOf,
): Promise<TitlePlaceOption[] | null> {
  if (!base.title) return null;
  const options: TitlePlaceOption[] = [];
  const home = captionHomeOf({ ...base, positionPreset: base.textPositionPreset });
  for (const captionOffsetY of new Set([base.captionOffsetY ?? 0, home])) {
    const more = await measuredPlaces({ ...base, captionOffsetY }, rectsOf);
    if (!more) return null;
    options.push(...more);
  }
  return options;
}

/** The share of the first box that the second one covers. */
function hiddenShare(one: Box | null, other: Box | null): number {
  if (!one || !other) return 0;
  const across = Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x);
  const down = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y);
  return (Math.max(0, across) * Math.max(0, down)) / (one.w * one.h);
}

type Texts = Pick<TitlePlaceOption, 'title' | 'captions'>;
const hiddenFaces = ({ title, captions }: Texts, faces: readonly Box[]) =>
  faces.reduce((sum, face) => sum + hiddenShare(face, title) + hiddenShare(face, captions), 0) / faces.length;

/** Where the clip's first cut shows the video. */
export const firstPictures = (project: Project, clip: Clip): Box[] =>
  clip.segments[0] ? pictureAreas(clip, clip.segments[0], project) : [];

function liesAcross(title: Box, pictures: readonly Box[]): boolean {
  const inside = pictures.reduce((sum, picture) => sum + hiddenShare(title, picture), 0);
  return inside > MAX_ACROSS && inside < 1 - MAX_ACROSS;
}

/** Returns the first place that covers least. `faces` contains each cut's face, `pictures` where the video is shown. */
export function bestTitlePlace(
  options: readonly TitlePlaceOption[],
  faces: readonly Box[] = [],
  pictures: readonly Box[] = [],
): TitlePlaceOption {
  const seen = faces.length > 0 ? faces : [USUAL_FACE];
  const costOf = (option: TitlePlaceOption) =>
    WEIGHTS.caption * hiddenShare(option.title, option.captions) +
    WEIGHTS.head * hiddenFaces(option, seen) +
    WEIGHTS.face * hiddenFaces(option, seen.map(faceInHead)) +
    WEIGHTS.edge * Number(liesAcross(option.title, pictures)) +
    WEIGHTS.moved * Number(option.captionOffsetY !== options[0]!.captionOffsetY) +
    WEIGHTS.platform * Number(option.isCovered);
  const costs = new Map(options.map((option) => [option, roundTo(costOf(option), 3)]));
  return options.reduce((best, option) => (costs.get(option)! < costs.get(best)! ? option : best));
}

// ── By itself ───────────────────────────────────────────────────────────────────────────────────────────

/** Number of lines per clip: enough to know where captions are. */
const MOST_LINES = 20;

/** A clip with only its first lines and no layers. Its texts have the same places as in the whole clip. */
const sketchOf = (clip: Clip): Clip => ({
  ...clip,
  autoTitle: {},
  design: { ...clip.design, layers: [] },
  segments: firstCuts(clip).map((cut) => ({ ...cut, captions: cut.captions.slice(0, MOST_LINES) })),
});

/** Returns null without a title. */
function titled(project: Project, clip: Clip): RenderPayload | null {
  const base = buildPayload({ ...project, clips: [sketchOf(clip)] }, clip.id);
  return base?.title?.mode === 'fixed' ? base : null;
}

/** Whether the title lies on the video at its usual place. In many layouts it stands beside it. */
export async function mayCoverFaces(project: Project, clip: Clip, rectsOf: RectsOf): Promise<boolean> {
  const base = titled(project, clip);
  const [home] = (base && (await measured(base, [{}], rectsOf))) ?? [];
  const areas = firstCuts(clip).flatMap((cut) => pictureAreas(clip, cut, project));
  return areas.some((area) => hiddenShare(area, home?.title ?? null) > 0);
}

/**
 * The room that a title in an upper corner of a wide frame has beside these heads, in percent of the frame's width. Null
 * when it needs no less than it has, or when too little is left.
 */
function roomBeside(title: TextRect, heads: readonly Box[]): number | null {
  const { x, y, w, h } = title;
  const beside = heads.filter((head) => head.y < y + h && head.y + head.h > y);
  const isRight = x + w / 2 > 0.5;
  const rooms = beside.map((head) => (isRight ? x + w - head.x - head.w : head.x - x) - HEAD_GAP);
  const room = Math.floor(100 * Math.min(...rooms));
  return room < 100 * w && room >= LEAST_ROOM ? room : null;
}

/**
 * Returns a place where the title hides nobody's eyes or mouth: the look's own place, if possible. A place that an
 * earlier version found is kept like that. Empty without a title.
 */
export async function freeTitleSpot(
  project: Project,
  clip: Clip,
  heads: readonly Box[],
  rectsOf: RectsOf,
): Promise<TitleSpot | null> {
  const base = titled(project, clip);
  if (!base) return {};
  const { foundIn, ...spot } = clip.autoTitle ?? {};
  const [own] = (await measured(base, [foundIn ? {} : spot], rectsOf)) ?? [];
  if (!own) return null;
  const isFree = ({ title }: TitlePlaceOption) =>
    heads.every((head) => hiddenShare(faceInHead(head), title) === 0);
  // Only on wide frames, a title has a room that can be narrower.
  const beside = async (option: TitlePlaceOption) => {
    const room = base.title?.room && !isFree(option) ? roomBeside(option.title, heads) : null;
    const [narrow] = (room && (await measured(base, [{ ...option.spot, room }], rectsOf))) || [];
    return narrow && isFree(narrow) ? narrow : option;
  };
  const kept = await beside(own);
  if (isFree(kept)) return kept.spot;
  const others = await measuredPlaces(base, rectsOf);
  return others && (await beside(bestTitlePlace([own, ...others], heads, firstPictures(project, clip)))).spot;
}
