/** Finds the captions of a scene in a film that was made from a script. */
import type { Caption, Clip, Project, ScratchScene } from '../project-types.ts';

type Span = Pick<ScratchScene, 'start' | 'end'>;

const captionsIn = ({ segments }: Clip, { start, end }: Span): Caption[] =>
  segments.flatMap(({ sourceStart, captions }) =>
    captions.filter(({ fromSeconds }) => {
      const from = sourceStart + fromSeconds;
      return from >= start && from < end;
    }),
  );

/** Returns what the captions of a scene say. A cut that is in the film twice counts once. */
export const sceneTexts = (clip: Clip, scene: Span): string[] => [
  ...new Set(captionsIn(clip, scene).map(({ text }) => text)),
];

const lettersOf = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '');

/**
 * Returns the ids of captions whose words the picture already shows in large letters, on the card of a scene without a
 * picture. Below it, the same line would stand on the screen twice. A corrected line is shown until its card has followed.
 */
export function captionsOnCards({ source }: Project, clip: Clip): string[] {
  const cards = source?.scratch?.scenes.filter(({ word }) => word) ?? [];
  return cards
    .filter((scene) => lettersOf(sceneTexts(clip, scene).join('')) === lettersOf(scene.word!))
    .flatMap((scene) => captionsIn(clip, scene).map(({ captionId }) => captionId));
}
