// Names what a scene speaks of, for scenes in which no sentence tells it.
import { bareWord, particleAfter, splitParticle } from '#shared/particles.ts';
import { hasHangul } from './search/search-words.ts';

interface Line {
  text: string;
  nouns: ReadonlySet<string>;
}

/** What a talk speaks of. */
export interface Talk {
  /**
   * Words that follow one another, the second without its particle: "아빠의 권리". Without 의 only those that are said
   * twice or written as one word, since other nouns also meet by chance.
   */
  pairs: ReadonlySet<string>;
  /** In how many sentences it says each noun. */
  counts: ReadonlyMap<string, number>;
  /** The nouns that it says most. They are the subject even of a scene that doesn't name it. */
  mostSaid: readonly string[];
}

export function countsOf(lines: readonly Line[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const noun of lines.flatMap(({ nouns }) => [...nouns])) counts.set(noun, (counts.get(noun) ?? 0) + 1);
  return counts;
}
const MOST_SAID = 2;
export function talkOf(lines: readonly Line[]): Talk {
  const counts = countsOf(lines);
  const mostSaid = [...counts.keys()].toSorted((one, other) => counts.get(other)! - counts.get(one)!);
  const said = lines.map(({ text }) => text.split(' '));
  const pairs = said.flatMap((words) =>
    words.slice(1).map((word, at) => `${words[at]} ${splitParticle(bareWord(word)).stem}`),
  );
  const stems = new Set(said.flat().map((word) => splitParticle(bareWord(word)).stem));
  const once = new Set<string>();
  const firm = pairs.filter(
    (pair) => pair.includes('의 ') || once.size === once.add(pair).size || stems.has(pair.replace(' ', '')),
  );
  return { pairs: new Set(firm), counts, mostSaid: mostSaid.slice(0, MOST_SAID) };
}

/** Names the two things of which a scene speaks most, in the words of the talk where it says them together. */
export function subjectOf(scene: readonly Line[], talk: Talk, taken: readonly string[]): string {
  const inScene = countsOf(scene);
  const weightOf = (noun: string) => (inScene.get(noun) ?? 0) + Math.sqrt(talk.counts.get(noun)!) / 2;
  const nouns = [...new Set([...inScene.keys(), ...talk.mostSaid])].filter(
    (noun) =>
      (noun.length > 1 || talk.mostSaid.includes(noun)) && hasHangul(noun) && talk.counts.get(noun)! > 1,
  );
  let best = { text: '', weight: 0 };
  for (const one of nouns) {
    for (const other of nouns) {
      if (one === other || one.includes(other) || other.includes(one)) continue;
      const joined = [`${one} ${other}`, `${one}의 ${other}`].find((words) => talk.pairs.has(words));
      const text = joined ?? `${one}${particleAfter(one, '와')} ${other}`;
      if (taken.some((title) => title.includes(one) && title.includes(other))) continue;
      const together = scene.filter((line) => line.nouns.has(one) && line.nouns.has(other)).length;
      const weight = weightOf(one) + weightOf(other) + Math.min(2, together) * 1.5 + (joined ? 2 : 0);
      if (weight > best.weight) best = { text, weight };
    }
  }
  return best.text;
}
