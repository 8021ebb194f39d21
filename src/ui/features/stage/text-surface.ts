// The one surface that draws the texts of the stage. It outlives the editor: opened again, it shows them at once.
import type { QxDesktop } from '#bridge/contract.ts';
import { type AssSurface, createAssSurface } from './ass-surface.ts';

let surface: Promise<AssSurface | null> | null = null;
/** Those of the blend modes too. None ever ends. */
const surfaces: AssSurface[] = [];

type Stage = Pick<QxDesktop['shorts']['stage'], 'fonts'> | undefined;

/** Null without the core's fonts: with others the texts would look unlike those of the film. */
export async function makeTextSurface(stage: Stage): Promise<AssSurface | null> {
  try {
    const first = await stage?.fonts();
    if (!stage || !first?.fonts.length) return null;
    const made = createAssSurface(first, (wanted) => stage.fonts(wanted));
    surfaces.push(made);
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
  for (const each of surfaces) each.renewFonts();
}
