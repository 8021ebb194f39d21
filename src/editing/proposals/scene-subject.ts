// Names what a scene speaks of, for scenes in which no sentence tells it.
import type { Line } from './clear-sentences.ts';
import { hasHangul } from './search/search-words.ts';

/** A noun of fewer sentences may be a side remark. */
const FEWEST_SENTENCES = 3;
/** Who speaks, or is spoken to: 스님, 선생님. */
const PERSON = /[가-힣](?<!하나|하느|예수|주|부처)님$/;

/** Names the thing of which most sentences of a scene speak: "담배 이야기". Returns an empty text when there is none. */
export function subjectOf(scene: readonly Line[], taken: readonly string[]): string {
  const counts = new Map<string, number>();
  for (const noun of scene.flatMap(({ nouns }) => [...nouns])) counts.set(noun, (counts.get(noun) ?? 0) + 1);
  const [most] = [...counts]
    .map(([noun, count]) => ({ title: `${noun} 이야기`, noun, count }))
    .filter(
      ({ title, noun, count }) =>
        count >= FEWEST_SENTENCES && hasHangul(noun) && !PERSON.test(noun) && !taken.includes(title),
    )
    .toSorted((one, other) => other.count - one.count);
  return most?.title ?? '';
}
