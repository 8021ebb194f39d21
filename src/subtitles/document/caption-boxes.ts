/**
 * The boxes of a boxed caption, as events of their own. The renderer draws a box behind every run of text: where a
 * coloured word begins, or the next line comes, two translucent boxes lie on each other and show a darker stripe.
 * So each line gets one box, cut where its neighbour's begins, and the caption itself is written without any.
 */
import { alignmentCell } from '#ass/caption-decoration.ts';
import { toOverrideAlpha } from '#captions/caption-karaoke/cue-text.ts';
import type { CaptionStyleOptions, PlayRes } from '#shared/render/caption-types.ts';

/** Takes box and shadow away from the text behind it. */
export const WITHOUT_BOX = '\\3a&HFF&\\4a&HFF&';
const WITHOUT_LETTERS = '\\1a&HFF&';

const BASE_SCALE = 103;

interface CaptionBoxes {
  /** Plain text lines, safe for the document. */
  lines: readonly string[];
  /** Where each line stands when it is an event of its own; null: all of them share one event, anchored at `y`. */
  tops: readonly number[] | null;
  y: number;
  style: CaptionStyleOptions;
  playRes: PlayRes;
  /** The tags that move or scale the whole cue. */
  lead: string;
}

/**
 * What a box takes over of the tags that bring a cue in. It moves along and grows along, but it is there at its
 * full size from the start: the renderer tears the box of letters that are narrower than usual to pieces.
 */
export function boxLead(lead: string): string {
  const moving = (lead.match(/\\(?:move|t)\([^)]*\)/g) ?? []).join('');
  return moving && `{${moving}}`;
}

/** How far a cue is below its place on its way in, and how tall its letters are, in percent. */
interface Pose {
  dy: number;
  scale: number;
}

/** Clips stay where they are while a caption moves or grows, so they are told to follow. */
function posesOf(lead: string): { start: Pose; steps: (Pose & { from: number; to: number })[] } {
  const [, startY = 0, endY = 0, from = 0, to = 0] =
    /\\move\([^,]*,([^,]*),[^,]*,([^,]*),([^,]*),([^)]*)\)/.exec(lead)?.map(Number) ?? [];
  const start = { dy: startY - endY, scale: BASE_SCALE };
  const steps = [...lead.matchAll(/\\t\((\d+),(\d+),[^)]*?\\fscy([\d.]+)[^)]*\)/g)].map(
    ([, begin, end, scale]) => ({ from: Number(begin), to: Number(end), dy: 0, scale: Number(scale) }),
  );
  const moves = start.dy !== 0 && steps.length === 0;
  return { start, steps: moves ? [{ from, to, dy: 0, scale: BASE_SCALE }] : steps };
}

/** The text of each line's box event, without position and head. */
export function captionBoxTexts({ lines, tops, y, style, playRes, lead }: CaptionBoxes): string[] {
  const { alignment, fontSize, outlineColor } = style;
  const last = lines.length - 1;
  const fromTop = alignmentCell(alignment).row === 'top';
  const { start, steps } = posesOf(lead);

  /** Middle between a line and the next one; beyond the first and the last, the edge of the frame. */
  const seam = (line: number, { dy, scale }: Pose) => {
    if (line < 0) return 0;
    if (line === last) return playRes.y;
    const height = (fontSize * scale) / 100;
    const anchor = (at: number) => tops?.[at] ?? y + (fromTop ? at : at - last) * height;
    const gap = anchor(line + 1) - anchor(line) - height;
    return Math.round(anchor(line) + (fromTop ? height : 0) + gap / 2 + dy);
  };
  const clip = (line: number, pose: Pose) =>
    `\\clip(0,${seam(line - 1, pose)},${playRes.x},${seam(line, pose)})`;
  const boxed = `\\3a${toOverrideAlpha(outlineColor)}\\4a&H00&`;

  return lines.map((own, line) => {
    const follow = steps.map((step) => `\\t(${step.from},${step.to},${clip(line, step)})`);
    const cut = last > 0 ? `{${clip(line, start)}${follow.join('')}}` : '';
    if (tops) return `${cut}{${WITHOUT_LETTERS}}${own}`;
    // The other lines stay for their height, but have no box.
    const parts = lines.map((part, at) => `{${at === line ? boxed : WITHOUT_BOX}}${part}`);
    return `${cut}{${WITHOUT_LETTERS}}${parts.join('\\N')}`;
  });
}
