// Draws the film's texts and blended effects above the picture, with the fonts that the film will have.
import type { QxDesktop } from '#bridge/contract.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { Editor } from '#ui/editor/project/editor-store.ts';
import { drawnCaptions, type StageDocuments } from '../picture/stage-document.ts';
import type { AssSurface } from './ass-surface.ts';
import { createBlendSurfaces } from './blend-surfaces.ts';
import { followFonts } from './follow-fonts.ts';
import { renewStageFonts, stageTexts } from './text-surface.ts';

interface DrawnTextsOptions {
  editor: Editor;
  documents: StageDocuments;
  stage: () => QxDesktop['shorts']['stage'] | undefined;
  textPlace: HTMLElement;
  blendPlace: HTMLElement;
  invalidate(): void;
}

export function createDrawnTexts(options: DrawnTextsOptions) {
  const { editor, documents, stage, textPlace, blendPlace, invalidate } = options;
  const blends = createBlendSurfaces(blendPlace, stage, invalidate);
  let surface: AssSurface | null = null;
  let film: Size = { width: 1080, height: 1920 };
  let isEnded = false;

  const showNow = () => {
    if (!surface) return;
    surface.film = film;
    surface.show(drawnCaptions(documents.get())?.assText ?? null);
  };

  // The surfaces are reused and may lack fonts that were added since.
  renewStageFonts();
  const unfollowFonts = followFonts(editor, () => {
    renewStageFonts();
    documents.renew();
  });
  void stageTexts(stage()).then((made) => {
    if (isEnded || !made) return;
    surface = made;
    textPlace.append(made.canvas);
    showNow();
    invalidate();
  });

  return {
    /** Returns null until the fonts have loaded. */
    canvas: () => surface?.canvas ?? null,
    show(size: Size) {
      film = size;
      showNow();
    },
    /** Resolves when the texts of this moment are drawn. */
    drawAt: (second: JoinedSeconds | null): Promise<unknown> =>
      Promise.all([...blends.drawAt(drawnCaptions(documents.get()), second, film), surface?.drawAt(second)]),
    end() {
      isEnded = true;
      unfollowFonts();
      blends.end();
      surface?.show(null);
    },
  };
}
