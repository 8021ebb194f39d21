// Lets scenes share pictures. Scenes without one of their own show the most similar picture, cropped and moved
// differently.
import type { ScenePick } from '#shared/scratch/plan.ts';
import type { ScratchScene } from './planned.ts';

const VARIANTS = 4;
const TIE = 1e-9;
const FILLERS = new Set('a an the of in on at to with and is are its for from by'.split(' '));

/** Korean words are reduced to their first two syllables, so that particles don't matter. */
function wordsOf({ image, text }: ScratchScene): Set<string> {
  const words = (image || text).toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  return new Set(
    words.filter((word) => !FILLERS.has(word)).map((word) => /^[가-힣]{2}/.exec(word)?.[0] ?? word),
  );
}

/** Returns 1 when both sets are equal, and 0 when they share no word. */
function likeness(one: Set<string>, other: Set<string>): number {
  const shared = [...one].filter((word) => other.has(word)).length;
  return shared / (one.size + other.size - shared || 1);
}

export function imageReuse(
  scenes: readonly ScratchScene[],
  picks: readonly ScenePick[],
  own: readonly boolean[],
): { from: (number | null)[]; motion: number[]; count: number } {
  const from: (number | null)[] = scenes.map(() => null);
  const motion = scenes.map(() => 0);
  const candidates = [...scenes.keys()].filter((index) => picks[index] === 'image');
  const drawn = candidates.filter((index, place) => place === 0 || own[index]);
  for (const index of drawn) from[index] = index;

  const words = scenes.map(wordsOf);
  const reuses = scenes.map(() => 0);
  for (const index of candidates.filter((each) => !drawn.includes(each))) {
    const afterOther = drawn.filter((each) => each !== from[index - 1]);
    const apart = afterOther.filter((each) => each !== index + 1);
    const fresh = (list: number[]) => list.filter((each) => reuses[each]! < VARIANTS);
    const among = [fresh(apart), fresh(afterOther), apart, afterOther, drawn].find(
      (list) => list.length > 0,
    )!;
    const chosen = among.toSorted((one, other) => {
      const lead = likeness(words[index]!, words[other]!) - likeness(words[index]!, words[one]!);
      if (Math.abs(lead) > TIE) return lead;
      return reuses[one]! - reuses[other]! || Math.abs(one - index) - Math.abs(other - index);
    })[0]!;
    from[index] = chosen;
    motion[index] = (reuses[chosen]! % VARIANTS) + 1;
    reuses[chosen]! += 1;
  }
  return { from, motion, count: drawn.length };
}

/**
 * Marks the scenes that get their own picture. Scenes with the same description share one. Others share only when there
 * are more than `room`, except for `mustDraw` scenes.
 */
export function ownPictures(
  scenes: readonly ScratchScene[],
  picks: readonly ScenePick[],
  room: number,
  mustDraw: readonly boolean[],
): boolean[] {
  const words = scenes.map(wordsOf);
  const misfitOf = (own: readonly boolean[]) =>
    imageReuse(scenes, picks, own).from.reduce<number>(
      (sum, from, at) => (from === null || from === at ? sum : sum + 1 - likeness(words[at]!, words[from]!)),
      0,
    );
  const first = picks.indexOf('image');
  let own = picks.map((pick) => pick === 'image');
  let misfit = 0;
  for (;;) {
    const [next] = own
      .flatMap((mark, at) => (mark && at !== first && !mustDraw[at] ? [own.with(at, false)] : []))
      .map((fewer) => ({ fewer, misfit: misfitOf(fewer) }))
      .sort((one, other) => one.misfit - other.misfit);
    if (!next || (next.misfit > misfit && own.filter(Boolean).length <= room)) return own;
    own = next.fewer;
    misfit = next.misfit;
  }
}
