// The one surface that draws the texts of the stage. It outlives the editor: opened again, it shows them at once.
import type { QxDesktop } from '#bridge/contract.ts';
import { type AssSurface, createAssSurface } from './ass-surface.ts';

let surface: Promise<AssSurface | null> | null = null;

type FontSource = Pick<QxDesktop['shorts']['stage'], 'fonts'> | undefined;

/** Null without the core's fonts: with others the texts would look unlike those of the film. */
export function makeTextSurface(stage: FontSource): Promise<AssSurface | null> {
  const fetchFont = async (file: string) => (await stage?.fonts(file))?.fonts ?? [];
  return Promise.resolve(stage?.fonts())
    .then((answer) => (answer?.fonts.length ? createAssSurface(answer.fonts, fetchFont) : null))
    .catch(() => null);
}

export function stageTexts(stage: FontSource): Promise<AssSurface | null> {
  surface ??= makeTextSurface(stage).then((made) => {
    if (!made) surface = null;
    return made;
  });
  return surface;
}
