// The surface that draws the stage's texts. It is kept when the editor closes, so that texts appear immediately when it
// opens again.
import type { QxDesktop } from '#bridge/contract.ts';
import { type AssSurface, createAssSurface, startLibass } from './ass-surface.ts';
import { readFirstFonts } from './first-fonts.ts';

let surface: Promise<AssSurface | null> | null = null;
/** All surfaces, including those for blend modes. They are never destroyed. */
const surfaces: AssSurface[] = [];
let renewals = 0;

type Stage = Pick<QxDesktop['shorts']['stage'], 'fonts'> | undefined;

/** Returns null when the core's fonts are missing, because the texts would look different from the export. */
export async function makeTextSurface(stage: Stage): Promise<AssSurface | null> {
  try {
    const before = renewals;
    if (!stage) return null;
    // Starting takes as long as reading the fonts, so both happen at once.
    const started = startLibass();
    const first = await readFirstFonts(stage).catch(() => null);
    if (!first?.fonts.length) {
      void started.libass.destroy();
      return null;
    }
    const made = createAssSurface(started, first, (wanted) =>
      wanted ? stage.fonts(wanted) : readFirstFonts(stage),
    );
    surfaces.push(made);
    // Fonts that were added while the others were loading are still missing.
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
