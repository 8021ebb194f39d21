// The one surface that draws the texts of the stage. It outlives the editor: opened again, it shows them at once.
import type { QxDesktop } from '#bridge/contract.ts';
import { type AssSurface, createAssSurface } from './ass-surface.ts';

let surface: Promise<AssSurface | null> | null = null;

/** Null without the core's fonts: with others the texts would look unlike those of the film. */
export function stageTexts(
  stage: Pick<QxDesktop['shorts']['stage'], 'fonts'> | undefined,
): Promise<AssSurface | null> {
  const fetchFont = async (file: string) => (await stage?.fonts(file))?.fonts ?? [];
  surface ??= Promise.resolve(stage?.fonts())
    .then((answer) => (answer?.fonts.length ? createAssSurface(answer.fonts, fetchFont) : null))
    .catch(() => null)
    .then((made) => {
      if (!made) surface = null;
      return made;
    });
  return surface;
}
