/**
 * Draws an intro, an outro, a chapter card and a board in each theme. All themes share one layout, and each has its own
 * painter.
 */

import { parseSetTemplate, type SetKind, type SetTheme } from '../catalogue.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import { type SetKey, setKey } from '../style/index.ts';
import { layout, setParts } from './layout.ts';
import { LOOKS } from './looks.ts';
import { chalk } from './painters/chalk.ts';
import { clean } from './painters/clean.ts';
import { credits } from './painters/credits.ts';
import { film } from './painters/film.ts';
import { magazine } from './painters/magazine.ts';
import { nature } from './painters/nature.ts';
import { neon } from './painters/neon.ts';
import { news } from './painters/news.ts';
import { noir } from './painters/noir.ts';
import { notebook } from './painters/notebook.ts';
import { pastel } from './painters/pastel.ts';
import { pixel } from './painters/pixel.ts';
import { planner } from './painters/planner.ts';
import { recipe } from './painters/recipe.ts';
import { travel } from './painters/travel.ts';
import type { Painter } from './pieces.ts';

/**
 * The mapped type pairs each theme with a painter that accepts the key colour type of that theme.
 * A missing painter, or one made for another theme's colours, fails to compile.
 */
const PAINTERS: { [Theme in SetTheme]: Painter<SetKey<Theme>> } = {
  clean,
  noir,
  neon,
  film,
  notebook,
  chalk,
  magazine,
  news,
  pixel,
  pastel,
  nature,
  travel,
  recipe,
  planner,
  credits,
};

/**
 * The type parameter keeps the painter and the key tied to one theme. With a plain SetTheme the
 * compiler could not tell that the two belong together.
 */
function paint<Theme extends SetTheme>(k: MotionKit, kind: SetKind, theme: Theme): void {
  // The rows are measured and placed before the painter runs, so a painter can draw its panel
  // around them first.
  PAINTERS[theme](k, kind, layout(k, kind, setParts(kind, k.lines), LOOKS[theme]), setKey(k, theme));
}

export const draws = (template: string) => parseSetTemplate(template) !== null;

/**
 * An unknown template draws nothing and raises no error. Callers that need to know beforehand can
 * ask draws.
 */
export function draw(template: string, kit: MotionKit): void {
  const set = parseSetTemplate(template);
  if (set) paint(kit, set.kind, set.themeId);
}
