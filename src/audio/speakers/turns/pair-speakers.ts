// Finds out which name in the speaker labels belongs to which person. Mouth movements are compared over everything said
// under a name, so that a listener's laugh has little effect.
import type { SpeakerRow } from '#shared/project/project-types.ts';
import {
  byTime,
  inMilliseconds,
  isRange,
  lengthOf,
  liesIn,
  type Range,
  rangesSeconds,
  SLACK,
} from '../ranges.ts';
import { ascending, meanOf } from '../vectors.ts';
import {
  hasHead,
  type Mouth,
  meanScore,
  mouthsIn,
  mouthsOf,
  PEOPLE,
  type PeopleRows,
  type Person,
  relativeDifference,
  scoresOf,
} from './mouths.ts';

const MAX_NAME_LENGTH = 40;
const PAIR_MARGIN = 0.05;
/** Stricter for labels based on voices, because their turns aren't checked again. */
const VOICE_PAIR_MARGIN = 0.1;
/** Equals three seconds of both people. */
const MIN_LABEL_ROWS = 24;
const VOICE_TRIM = 0.1;
const VOICE_TRIM_CHECKS = [0, 0.1, 0.2];
const WIDE_LABEL_SHARE = 0.8;
const MIN_EDGE_SECONDS = 0.05;

export interface Label extends Range {
  name: string;
}

/** Maps names to people. A name that isn't included is uncertain. */
type Pairs = Map<string, Person>;

/** A longer range around the clip with its own voice labels. */
export interface Wide extends Range {
  speakers: readonly SpeakerRow[];
  rows: PeopleRows;
  /** Set when the clip's labels are identical to these. */
  shared?: boolean;
}

export const labelsIn = (speakers: readonly SpeakerRow[], range: Range): Label[] =>
  speakers
    .map(([from, to, name]) => ({ from, to, name }))
    .filter((label) => isRange(label) && label.name.length > 0 && label.name.length <= MAX_NAME_LENGTH)
    .filter(({ from, to }) => to > range.from && from < range.to)
    .sort(byTime);

const namesOf = (labels: readonly Label[]) => [...new Set(labels.map(({ name }) => name))];
const named = (labels: readonly Label[], name: string) => labels.filter((label) => label.name === name);
/** Returns the chunk of a name. Names are only valid within their chunk. */
const scopeOf = (name: string) => name.slice(0, Math.max(0, name.indexOf(':')));
const common = (one: Range, other: Range) => ({
  from: Math.max(one.from, other.from),
  to: Math.min(one.to, other.to),
});

const trimmedMean = (share: number) => (values: readonly number[]) => {
  const dropped = Math.floor(values.length * share);
  return meanOf(ascending(values).slice(dropped, values.length - dropped));
};

/** Returns a value above 0 when the left mouth moves more during the first name and the right one during the second. */
function pairScore(spoken: readonly Mouth[][], mean: (values: readonly number[]) => number | null): number {
  const [firstLeft, firstRight, secondLeft, secondRight] = spoken.flatMap((mouths) =>
    PEOPLE.map((person) => mean(scoresOf(mouths, person)) ?? Number.NaN),
  );
  if (Number.isNaN(firstLeft! + firstRight! + secondLeft! + secondRight!)) return 0;
  return relativeDifference(firstLeft!, secondLeft!) + relativeDifference(secondRight!, firstRight!);
}

function voiceScore(spoken: readonly Mouth[][]): number {
  const score = pairScore(spoken, trimmedMean(VOICE_TRIM));
  const holds = VOICE_TRIM_CHECKS.every((share) => pairScore(spoken, trimmedMean(share)) * score > 0);
  return holds ? score : 0;
}

/** With `voice`, every mouth also has a value for the movement of the head, which is subtracted. */
export function pairSpeakers(labels: readonly Label[], mouths: readonly Mouth[], voice: boolean): Pairs {
  const steady = voice
    ? mouths.map((row) => ({ ...row, mouth: Math.max(0, row.mouth - row.head!) }))
    : mouths;
  const allNames = namesOf(labels);
  const pairs: Pairs = new Map();
  for (const scope of new Set(allNames.map(scopeOf))) {
    const names = allNames.filter((name) => scopeOf(name) === scope);
    if (names.length !== 2) continue;
    const spoken = names
      .map((name) => named(labels, name))
      .map((spans) => steady.filter(({ t }) => spans.some((span) => liesIn(t, span))));
    if (spoken.some(({ length }) => length < MIN_LABEL_ROWS)) continue;
    const score = voice ? voiceScore(spoken) : pairScore(spoken, meanScore);
    if (Math.abs(score) <= (voice ? VOICE_PAIR_MARGIN : PAIR_MARGIN)) continue;
    pairs.set(names[0]!, score > 0 ? 0 : 1).set(names[1]!, score > 0 ? 1 : 0);
  }
  return pairs;
}

export function widePairs(wide: Wide): Pairs {
  const mouths = mouthsIn(mouthsOf(wide.rows), wide);
  return hasHead(mouths) ? pairSpeakers(labelsIn(wide.speakers, wide), mouths, true) : new Map();
}

/** Returns the name in the wider range that covers almost all of this speech. */
function targetOf(spans: readonly Label[], wideLabels: readonly Label[]): string | undefined {
  const overlap = (name: string) =>
    rangesSeconds(
      named(wideLabels, name).flatMap((label) => spans.map((span) => common(span, label)).filter(isRange)),
    );
  const [most] = namesOf(wideLabels).sort((one, other) => overlap(other) - overlap(one));
  return most && overlap(most) > WIDE_LABEL_SHARE * rangesSeconds(spans) ? most : undefined;
}

/** Keeps the pairs that the wider range confirms, and uses it for the unlabelled edges of the clip. */
export function agreeWithWide(pairs: Pairs, labels: readonly Label[], range: Range, wide: Wide) {
  const wideLabels = labelsIn(wide.speakers, wide);
  const found = widePairs(wide);
  const targets = namesOf(labels).map((name) => ({
    name,
    target: targetOf(named(labels, name), wideLabels),
  }));
  const agreed = targets.filter(
    ({ name, target }) =>
      target &&
      pairs.has(name) &&
      pairs.get(name) === found.get(target) &&
      targets.filter((other) => other.target === target).length === 1,
  );
  const edges = [
    { from: range.from, to: labels[0]!.from },
    { from: Math.max(...labels.map(({ to }) => to)), to: range.to },
  ];
  const added = agreed.flatMap(({ name, target }) =>
    named(wideLabels, target!)
      .flatMap((label) => edges.map((edge) => common(edge, label)))
      .filter((piece) => lengthOf(piece) >= MIN_EDGE_SECONDS - SLACK)
      .map((piece) => ({ ...inMilliseconds(piece), name })),
  );
  return {
    pairs: new Map(agreed.map(({ name }) => [name, pairs.get(name)!])),
    labels: [...labels, ...added].sort(byTime),
  };
}
