// Finds the place where the title is least in the way, by asking the writer of the film's texts where each would put them.
import type { TextPositionPreset } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageTextRects, TextRect } from '#subtitles/stage/stage-text-rects.ts';
import { TITLE_SPOTS } from '#ui/features/looks/title-looks.ts';
import { textRectSummary } from '#ui/features/stage/chrome/chrome-layouts.ts';

interface TitlePlaceOption {
  preset: TextPositionPreset;
  /** The captions' nudge that goes with it. */
  captionOffsetY: number;
  /** Fractions of the frame. */
  title: TextRect;
  captions: TextRect | null;
}

/** Where a speaker's face is in most videos. */
const USUAL_FACE: TextRect = { x: 0.3, y: 0.33, w: 0.4, h: 0.24 };
/** A hidden caption costs more than a hidden part of the picture. */
const CAPTION_WEIGHT = 3;

/** Null when a place shows no title. Those that leave the captions where the user put them come first. */
export async function measureTitlePlaceOptions(
  base: RenderPayload,
  rectsOf: (payload: RenderPayload) => Promise<StageTextRects | null | undefined>,
): Promise<TitlePlaceOption[] | null> {
  if (!base.title) return null;
  const options: TitlePlaceOption[] = [];
  for (const captionOffsetY of new Set([base.captionOffsetY ?? 0, 0])) {
    for (const preset of [TITLE_SPOTS.top, TITLE_SPOTS.bottom, TITLE_SPOTS.middle]) {
      const rects = await rectsOf({
        ...base,
        captionOffsetY,
        textPositionPreset: preset,
        title: { ...base.title, positionPreset: preset, offsetY: 0 },
      });
      const { title, caption: captions = null } = textRectSummary(rects) ?? {};
      if (!title) return null;
      options.push({ preset, captionOffsetY, title, captions });
    }
  }
  return options;
}

function sharedArea(one: TextRect, other: TextRect | null): number {
  if (!other) return 0;
  const across = Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x);
  const down = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y);
  return Math.max(0, across) * Math.max(0, down);
}

/** The first of those that hide least. `faces`: where each cut shows its face. */
export function bestTitlePlace(
  options: readonly TitlePlaceOption[],
  faces: readonly TextRect[] = [],
): TitlePlaceOption {
  const seen = faces.length > 0 ? faces : [USUAL_FACE];
  const hidden = ({ title, captions }: TitlePlaceOption) =>
    CAPTION_WEIGHT * sharedArea(title, captions) +
    seen.reduce((sum, face) => sum + sharedArea(title, face) / seen.length, 0);
  return options.reduce((best, option) => (hidden(option) < hidden(best) ? option : best));
}
