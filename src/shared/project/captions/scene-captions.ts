/** Finds the captions of a scene in a film that was made from a script. */
import { splitParticle } from '../../particles.ts';
import { cutLength } from '../cuts/cut-times.ts';
import { isPictureOver } from '../layers/layer-kinds.ts';
import { type Caption, type Clip, clipSpeed, type Project, type ScratchScene } from '../project-types.ts';

type Span = Pick<ScratchScene, 'start' | 'end'>;

const captionsIn = ({ segments }: Clip, { start, end }: Span): Caption[] =>
  segments.flatMap(({ sourceStart, captions }) =>
    captions.filter(({ fromSeconds }) => {
      const from = sourceStart + fromSeconds;
      return from >= start && from < end;
    }),
  );

/**
 * Returns what the captions of a scene say. A cut that is in the film twice counts once. An opening that repeats a later
 * moment doesn't count, since it may have been trimmed, and keeps its words when those of the scene are corrected.
 */
export function sceneTexts(clip: Clip, scene: Span): string[] {
  const segments = clip.segments.filter(({ teaser }) => !teaser);
  return [...new Set(captionsIn({ ...clip, segments }, scene).map(({ text }) => text))];
}

/** What a card leaves out of a sentence: 장소는 2층 도서관이에요. Other particles, such as 까지, say something. */
const OF_SENTENCES = ['은', '는', '이', '가', '을', '를', '이에요', '예요', '입니다'];

function plainWord(word: string): string {
  const { stem, particle } = splitParticle(word);
  return OF_SENTENCES.includes(particle) ? stem : word;
}

/**
 * A card may leave out the marks that end a sentence, and puts a colon behind a name (장소: 2층 도서관). All others count: 1.5배
 * isn't 15배, and 무료예요? is a question.
 */
const wordsOf = (text: string) =>
  text
    .replace(/[.,:!]+(?!\S)/g, '')
    .split(/\s+/)
    .map(plainWord)
    .join(' ');

/** Whether a scene's card can't be read: a picture that lies over the film may hide it, or it is cropped or mirrored. */
function isCardHidden(clip: Clip, scene: Span): boolean {
  const { layers, videoZoom = 1, mirror } = clip.design;
  const pictures = layers?.filter(isPictureOver) ?? [];
  let end = 0;
  return clip.segments.some((cut) => {
    const start = end;
    end += cutLength(cut, clipSpeed(clip));
    return (
      cut.sourceStart < scene.end &&
      scene.start < cut.sourceEnd &&
      ((cut.frame?.zoom ?? videoZoom) > 1 ||
        (cut.mirror ?? mirror) ||
        pictures.some(({ from, to }) => from < end && start < to))
    );
  });
}

/**
 * Returns the ids of captions whose words the picture already shows in large letters, on the card of a scene without a
 * picture. Below it, the same line would stand on the screen twice. A corrected line is shown until its card has followed.
 */
export function captionsOnCards({ source }: Project, clip: Clip): string[] {
  const cards = source?.scratch?.scenes.filter(({ word }) => word) ?? [];
  return cards
    .filter((scene) => wordsOf(sceneTexts(clip, scene).join(' ')) === wordsOf(scene.word!))
    .filter((scene) => !isCardHidden(clip, scene))
    .flatMap((scene) => captionsIn(clip, scene).map(({ captionId }) => captionId));
}
