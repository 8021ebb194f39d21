/**
 * Draws the background boxes of captions as separate events. The renderer draws a box behind every run of text. Where a
 * coloured word or a new line begins, two translucent boxes overlap and show a darker stripe. So each line gets one box
 * that ends where the next one begins, and the caption's text is written without boxes.
 */
import { alignmentCell } from '#ass/caption-decoration.ts';
import { toOverrideAlpha } from '#captions/caption-karaoke/cue-text.ts';
import type { CaptionStyleOptions, PlayRes } from '#shared/render/caption-types.ts';

/** Tags that hide box and shadow of the text after them. */
export const WITHOUT_BOX = '\\3a&HFF&\\4a&HFF&';
const WITHOUT_LETTERS = '\\1a&HFF&';

const BASE_SCALE = 103;

interface CaptionBoxes {
  /** The lines as plain text, escaped for the document. */
  lines: readonly string[];
  /** The position of each line when every line is a separate event. Null when all lines share one event at `y`. */
  tops: readonly number[] | null;
  y: number;
  style: CaptionStyleOptions;
  playRes: PlayRes;
  /** The tags that move or scale the whole cue. */
  lead: string;
}

/**
 * The tags of the cue's animation for its box, which moves and grows with the text. Behind letters that are only narrower
 * than usual it has its full width at once, because the renderer would draw gaps into it.
 */
export const boxLead = (lead: string): string => lead.replace(/\\fscx0(?!\\fscy)/, '');

/**
 * The state of an animated cue: how many pixels it is below its final place, and the height of its letters in percent.
 */
interface Pose {
  dy: number;
  scale: number;
}

/** The states of a moving or growing cue. Clipping areas don't move with the text, so they need the same animation. */
function posesOf(lead: string): { start: Pose; steps: (Pose & { from: number; to: number })[] } {
  const [, startY = 0, endY = 0, from = 0, to = 0] =
    /\\move\([^,]*,([^,]*),[^,]*,([^,]*),([^,]*),([^)]*)\)/.exec(lead)?.map(Number) ?? [];
  const [, scale = BASE_SCALE] = /\\fscy([\d.]+)/.exec(lead.replace(/\([^)]*\)/g, '')) ?? [];
  const start = { dy: startY - endY, scale: Number(scale) };
  const steps = [...lead.matchAll(/\\t\((\d+),(\d+),[^)]*?\\fscy([\d.]+)[^)]*\)/g)].map(
    ([, begin, end, scale]) => ({ from: Number(begin), to: Number(end), dy: 0, scale: Number(scale) }),
  );
  const moves = start.dy !== 0 && steps.length === 0;
  return { start, steps: moves ? [{ from, to, dy: 0, scale: BASE_SCALE }] : steps };
}

/** The text of each line's box event, without position and first tags. */
export function captionBoxTexts({ lines, tops, y, style, playRes, lead }: CaptionBoxes): string[] {
  const { alignment, fontSize, outlineColor } = style;
  const last = lines.length - 1;
  const fromTop = alignmentCell(alignment).row === 'top';
  const { start, steps } = posesOf(lead);

  /**
   * The height at which the boxes of two lines meet: the middle between them. Before the first and after the last line
   * it is the edge of the frame.
   */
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
    // The other lines are written, too, so that the event keeps its height, but without boxes.
    const parts = lines.map((part, at) => `{${at === line ? boxed : WITHOUT_BOX}}${part}`);
    return `${cut}{${WITHOUT_LETTERS}}${parts.join('\\N')}`;
  });
}
