// Distinguishes two voices by their voice prints. Nothing is random, so the same sound always gives the same result.
import { roundTo } from '#shared/numbers.ts';
import type { SpeakerRow } from '#shared/project/project-types.ts';
import {
  byTime,
  inMilliseconds,
  lengthOf,
  type Range,
  rangesSeconds,
  SLACK,
  type TimedWord,
} from './ranges.ts';
import type { VoiceChunk, VoiceClusterAnswer } from './requests.ts';
import { samplesOf, voicedChunks } from './speech-chunks.ts';
import { ascending, centreOf, dot, meanOf, sumOf, unit, type Vector } from './vectors.ts';
import type { Embed } from './voice-print.ts';

/** Seconds of speech from the start that determine the two voices. */
const FIT_SECONDS = 120;
const MIN_FIT_CHUNKS = 4;
const MIN_CHUNKS_PER_VOICE = 3;
const MIN_SHARE = 0.2;

// Values of the cosine similarity.
const OUTLIER_SIM = 0.3;
/**
 * Below 0.4 the two centres count as different people and rows are possible. From 0.6 the chunks
 * are returned instead, and between the two limits there is no result.
 */
const SAME_VOICE = 0.4;
const CLOSE_VOICE = 0.6;
/**
 * A difference between two cosines, not a cosine itself.
 */
const LOW_MARGIN = 0.1;

const AXIS_ROUNDS = 60;
const MEANS_ROUNDS = 30;

/** Removes chunks that resemble no other, such as a laugh or a jingle. */
function fitChunks(chunks: readonly VoiceChunk[]): VoiceChunk[] {
  const taken: VoiceChunk[] = [];
  // The total is checked before a chunk is added, so the last one may exceed the limit: at 119
  // seconds, a chunk of 3 seconds is still taken.
  for (const chunk of chunks) if (rangesSeconds(taken) < FIT_SECONDS - SLACK) taken.push(chunk);
  return taken.filter((chunk) => {
    const cosines = taken.filter((other) => other !== chunk).map(({ print }) => dot(print, chunk.print));
    // Averages the three nearest others. Cosines of 0.9, 0.1, 0.05 and 0 give 0.35, so the chunk
    // stays. A lone chunk has no others, counts as 0 and is removed.
    return (meanOf(ascending(cosines).slice(-3)) ?? 0) >= OUTLIER_SIM;
  });
}

/** Returns on which side of their principal axis the prints lie. */
function axisLabels(prints: readonly Vector[]): number[] {
  const sum = sumOf(prints);
  const centred = prints.map((print) => print.map((value, at) => value - sum[at]! / prints.length));
  // Starting from the print farthest from the mean needs no random choice.
  let axis = centred.reduce((far, print) => (dot(print, print) > dot(far, far) ? print : far));
  for (let round = 0; round < AXIS_ROUNDS; round++) {
    const weights = centred.map((print) => dot(print, axis));
    // Power iteration: each round turns the axis towards the direction in which the prints spread
    // most. If the sum has no length, as with identical prints, the old axis stays.
    axis = unit(sumOf(centred.map((print, index) => print.map((value) => value * weights[index]!)))) ?? axis;
  }
  return centred.map((print) => Number(dot(print, axis) > 0));
}

/**
 * Refines the first split until no print changes sides. Returns null as soon as all prints are on
 * one side, since one centre would then have no prints.
 */
function twoMeans(prints: readonly Vector[]): { labels: number[]; centers: [Vector, Vector] } | null {
  let labels = axisLabels(prints);
  for (let round = 0; new Set(labels).size === 2; round++) {
    const centre = (label: number) => centreOf(prints.filter((_, index) => labels[index] === label));
    const centers: [Vector, Vector] = [centre(0), centre(1)];
    // Ties go to label 0, and the tiny threshold keeps rounding errors from moving a print back
    // and forth.
    const next = prints.map((print) => Number(dot(print, centers[1]) - dot(print, centers[0]) > 1e-12));
    // Must come before `labels` is replaced, so that the returned centres belong to the returned
    // labels.
    if (round === MEANS_ROUNDS || next.every((label, index) => label === labels[index]))
      return { labels, centers };
    labels = next;
  }
  return null;
}

/** "A" is the person who speaks first. A chunk between the two voices gets no name. */
function rowsOf(chunks: readonly VoiceChunk[], [first, second]: [Vector, Vector]): SpeakerRow[] {
  const rows: SpeakerRow[] = [];
  let sideOfA = 0;
  for (const { from, to, print } of chunks) {
    const margin = dot(print, first) - dot(print, second);
    if (Math.abs(margin) < LOW_MARGIN) continue;
    // Set once, by the first chunk with a clear margin, and kept for all later ones.
    sideOfA ||= Math.sign(margin);
    const name = Math.sign(margin) === sideOfA ? 'A' : 'B';
    const last = rows.at(-1);
    // Extends the row across pauses and unnamed chunks: A at 0 to 1, unnamed, then A at 2 to 3
    // gives one row from 0 to 3.
    if (last?.[2] === name) last[1] = to;
    else rows.push([from, to, name]);
  }
  return rows;
}

export function voiceClusters(found: readonly VoiceChunk[]): VoiceClusterAnswer {
  // Order matters twice: the fit uses the earliest speech, and the first clear voice becomes "A".
  const chunks = found.toSorted(byTime);
  const fit = fitChunks(chunks);
  const split = fit.length >= MIN_FIT_CHUNKS && twoMeans(fit.map(({ print }) => print));
  if (!split) return { speakers: null };
  const cosine = dot(...split.centers);
  const bothSpeak = [0, 1]
    .map((label) => fit.filter((_, index) => split.labels[index] === label))
    .every(
      (own) => own.length >= MIN_CHUNKS_PER_VOICE && rangesSeconds(own) >= MIN_SHARE * rangesSeconds(fit),
    );
  // The centres come from the fit only, but every chunk gets its row from them.
  const rows = cosine < SAME_VOICE && bothSpeak ? rowsOf(chunks, split.centers) : [];
  if (rows.length > 1) return { speakers: rows };
  const sim = roundTo(cosine, 3);
  if (sim < CLOSE_VOICE) return { speakers: null };
  const shortened = chunks.map((chunk) => ({
    ...chunk,
    print: chunk.print.map((value) => roundTo(value, 4)),
  }));
  return { speakers: null, chunks: shortened, sim };
}

interface LocalVoicesRun {
  ranges: readonly Range[];
  words: readonly TimedWord[];
  /** Returns mono sound with the sample rate of the voice prints. */
  soundOf(range: Range): Promise<Float32Array>;
  embed: Embed;
}

/**
 * Collects the prints of all ranges before clustering, so a voice has the same name in each range.
 */
export async function localVoices({
  ranges,
  words,
  soundOf,
  embed,
}: LocalVoicesRun): Promise<VoiceClusterAnswer> {
  const chunks: VoiceChunk[] = [];
  for (const range of ranges) {
    // Words are shifted to the start of the range, where the samples begin: 12 in a range from 10
    // becomes 2. Words that cross an edge by more than the slack are left out.
    const said = words
      .map(({ start, end }) => ({ from: start - range.from, to: end - range.from }))
      .filter(({ from, to }) => from >= -SLACK && to <= lengthOf(range) + SLACK);
    // Avoids decoding sound for a range without words.
    if (said.length === 0) continue;
    const samples = await soundOf(range);
    for (const chunk of voicedChunks(said, samples)) {
      const print = await embed(samplesOf(samples, chunk));
      if (print)
        chunks.push({
          ...inMilliseconds({ from: range.from + chunk.from, to: range.from + chunk.to }),
          print,
        });
    }
  }
  return voiceClusters(chunks);
}
