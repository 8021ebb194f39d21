// The one surface that draws the texts of the stage. It outlives the editor: opened again, it shows them at once.
import type { QxDesktop } from '#bridge/contract.ts';
import { type AssSurface, createAssSurface } from './ass-surface.ts';
import { readFirstFonts } from './first-fonts.ts';

let surface: Promise<AssSurface | null> | null = null;
/** Those of the blend modes too. None ever ends. */
const surfaces: AssSurface[] = [];
let renewals = 0;

type Stage = Pick<QxDesktop['shorts']['stage'], 'fonts'> | undefined;

/** Null without the core's fonts: with others the texts would look unlike those of the film. */
export async function makeTextSurface(stage: Stage): Promise<AssSurface | null> {
  try {
    const before = renewals;
    if (!stage) return null;
    const first = await readFirstFonts(stage);
    if (first.fonts.length === 0) return null;
    const made = createAssSurface(first, (wanted) => (wanted ? stage.fonts(wanted) : readFirstFonts(stage)));
    surfaces.push(made);
    // A font that came while the others were on their way isn't among them.
    if (renewals !== before) made.renewFonts();
    return made;
  } catch {
    return null;
  }
}

export function stageTexts(stage: Stage): Promise<AssSurface | null> {
  surface ??= makeTextSurface(stage).then((made) => {
    if (!made) surface = null;
    return made;
  });
  return surface;
}

export function renewStageFonts(): void {
  renewals += 1;
  for (const each of surfaces) each.renewFonts();
}
