/** Lists the layouts of scenes. They only draw the content. The builder shows and hides scenes. */
import { mediaScene } from '../kit/media-scene.ts';
import type { SceneContext } from '../kit/scene-context.ts';
import type { PartId } from '../plan/stage-plan.ts';
import type { Drawing } from '../stage-nodes.ts';
import { type ChapterNote, chapter } from './chapter.ts';
import { close, quote } from './closing.ts';
import { namePlate } from './name-plate.ts';
import { openPhoto, openTitle } from './opening.ts';

interface PartOutput extends Drawing {
  note?: ChapterNote | null;
}

export const PARTS: Record<PartId, (ctx: SceneContext) => PartOutput> = {
  'open-title': openTitle,
  'open-photo': openPhoto,
  chapter,
  single: mediaScene,
  pair: mediaScene,
  trio: mediaScene,
  bleed: mediaScene,
  quote,
  'name-plate': namePlate,
  close,
};

/** The layouts of photo scenes, which the page counter counts. */
export const MEDIA_PARTS: readonly PartId[] = ['single', 'pair', 'trio', 'bleed'];
