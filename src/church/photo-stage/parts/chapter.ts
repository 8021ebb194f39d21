/** Draws a chapter card: a tilted note with number and date, the name and a line. Places are relative to the card. */
import type { Box } from '#geometry/crop-framing.ts';
import { seededRandom } from '#layers/effects/seeded-random.ts';
import { roundTo } from '#shared/numbers.ts';
import {
  boxNode,
  grownRule,
  hasDarkPaper,
  joined,
  MARGIN,
  r1,
  r3,
  ruleNode,
  shiftTop,
} from '../kit/board.ts';
import { advance, anchorOf, isWide, type SceneContext, sceneText } from '../kit/scene-context.ts';
import type { Drawing } from '../stage-nodes.ts';

/** The paper note inside the card, for the tape that holds it. The angle is in degrees. */
export interface ChapterNote extends Box {
  angle: number;
}

const NOTE_PADDING = 34;

function notePaper(ctx: SceneContext, note: ChapterNote, at: number): Drawing | null {
  const { palette } = ctx;
  // The note is always light, so with a dark palette its text takes the colour of the paper to be readable.
  const [ink, accent] = hasDarkPaper(palette)
    ? [palette.paper, palette.paper]
    : [palette.ink, palette.accent];
  const column = { x: NOTE_PADDING, y: NOTE_PADDING, width: note.w - 2 * NOTE_PADDING };
  const number = sceneText(ctx, 'micro', 'no', {
    ...column,
    unit: 'line',
    use: 'num',
    color: accent,
    tracking: 0.16,
    at,
  });
  const y = column.y + (number ? 58 : 0);
  const { nodes, tweens } = joined(
    number,
    sceneText(ctx, 'small', 'date', { ...column, y, color: ink, opacity: 0.86, at: at + 0.25 }),
  );
  const style = {
    background: '#FBF7EE',
    borderRadius: 2,
    boxShadow: '0 10px 26px rgba(40, 32, 20, 0.18)',
    transform: `rotate(${note.angle}deg)`,
  };
  return nodes.length === 0 ? null : { nodes: [boxNode(`${ctx.key}-note`, note, style, nodes)], tweens };
}

export function chapter(ctx: SceneContext): Drawing & { note: ChapterNote | null } {
  const wide = isWide(ctx);
  const w = wide ? r1(0.6 * ctx.width) : ctx.width - 2 * MARGIN;
  const h = r1((wide ? 0.66 : 0.44) * ctx.height);
  const middle = anchorOf(ctx.theme, ctx.aspect, 'card', wide ? 0.5 : 0.47) * ctx.height;
  const at = r3(ctx.scene.start);

  const angle = roundTo(4 * seededRandom(ctx.seed ^ 0xc4a9)() - 2, 2);
  const note = { x: 0, y: 0, w: r1((wide ? 0.46 : 0.62) * w), h: wide ? 170 : 190, angle };
  const paper = notePaper(ctx, note, at);
  let y = paper ? note.h + (wide ? 60 : 72) : r1(0.3 * h);

  const look = { x: -4, y, width: w, color: ctx.palette.ink, tracking: -0.02, stagger: 0.08, at };
  const name = sceneText(ctx, 'big', 'big', { ...look, mayEnterByLines: true });
  y += advance(name, 34);
  const rule = grownRule(
    ruleNode(`${ctx.key}-rule`, 0, y, wide ? 220 : 180, ctx.palette.accent, 1, 3),
    at + 0.2,
  );

  const { nodes, tweens } = joined(paper, name, rule);
  const down = Math.max(0, (h - (y + 3)) / 2);
  shiftTop(nodes, down);
  const card = boxNode(`${ctx.key}-card`, { x: (ctx.width - w) / 2, y: middle - h / 2, w, h }, {}, nodes);
  return { nodes: [card], tweens, note: paper && { ...note, y: r1(down) } };
}
