/** Lists the layouts of scenes. They only draw the content. The builder shows and hides scenes. */
import { mediaScene } from '../kit/media-scene.ts';
import type { SceneContext } from '../kit/scene-context.ts';
import type { PartId, TextRole } from '../plan/stage-plan.ts';
import type { Drawing } from '../stage-nodes.ts';
import { type ChapterNote, chapter } from './chapter.ts';
import { close, quote } from './closing.ts';
import { namePlate } from './name-plate.ts';
import { openPhoto, openTitle } from './opening.ts';

interface PartOutput extends Drawing {
  note?: ChapterNote | null;
}

export const PARTS: Record<PartId, { build(ctx: SceneContext): PartOutput; textRoles: TextRole[] }> = {
  'open-title': { build: openTitle, textRoles: ['big', 'small', 'micro'] },
  'open-photo': { build: openPhoto, textRoles: ['big', 'small'] },
  chapter: { build: chapter, textRoles: ['big', 'small', 'micro'] },
  single: { build: mediaScene, textRoles: ['small', 'micro'] },
  pair: { build: mediaScene, textRoles: ['small', 'micro'] },
  trio: { build: mediaScene, textRoles: ['small', 'micro'] },
  bleed: { build: mediaScene, textRoles: ['small', 'mid', 'micro'] },
  quote: { build: quote, textRoles: ['mid', 'micro'] },
  'name-plate': { build: namePlate, textRoles: ['big', 'small'] },
  close: { build: close, textRoles: ['big', 'mid', 'small', 'micro'] },
};

/** The layouts of photo scenes, which the page counter counts. */
export const MEDIA_PARTS: readonly PartId[] = ['single', 'pair', 'trio', 'bleed'];
