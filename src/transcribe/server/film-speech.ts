/** A film of this application says what its cuts play of the source, whose transcript is known, so it isn't heard again. */
import { clamp } from '#shared/numbers.ts';
import { isTranscript } from '#shared/project/checks/project-normalize.ts';
import { roundSeconds, type Transcript, type TranscriptSentence } from '#shared/project/project-types.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';
import { createKnownCurves } from './known-curves.ts';
import type { LevelCurve } from './quiet-cut.ts';
import type { SoundName } from './sound-id.ts';

/** What a film plays of a transcribed source. */
export interface FilmSpeech {
  transcript: Transcript;
  /** The cuts in playing order. `durationSeconds` is how long one lasts before the film's speed. */
  cuts: readonly { startSeconds: number; endSeconds: number; durationSeconds: number }[];
  /** The second of the film at which the first cut begins. */
  startsAt?: number;
  speed?: number;
}

/** Returns the transcript with the film's times. A sentence from which words were cut stays one. */
export function speechOfFilm({ transcript, cuts, startsAt = 0, speed = 1 }: FilmSpeech): Transcript {
  const { language, provider, transcriptionModel, timing, timingVersion } = transcript;
  const words: Transcript['words'] = [];
  const sentences: TranscriptSentence[] = [];
  const speakers: NonNullable<Transcript['speakers']> = [];
  /** The source's sentence to which the last words belong. */
  let latest: TranscriptSentence | undefined;
  let joined = 0;
  for (const { startSeconds: from, endSeconds: to, durationSeconds } of cuts) {
    const [rate, begins] = [(to - from) / durationSeconds, joined];
    const timeOf = (second: number) =>
      roundSeconds(startsAt + (begins + (clamp(second, from, to) - from) / rate) / speed);
    joined += durationSeconds;
    for (const said of transcript.sentences) {
      if (said.end <= from || said.start >= to) continue;
      const kept = transcript.words
        .slice(said.wordStart, said.wordEnd + 1)
        .filter(({ start, end }) => (start + end) / 2 >= from && (start + end) / 2 < to);
      if (kept.length === 0) continue;
      const wordStart = words.length;
      for (const word of kept)
        words.push({ ...word, index: words.length, start: timeOf(word.start), end: timeOf(word.end) });
      const [wordEnd, end] = [words.length - 1, timeOf(said.end)];
      const isWhole = kept.length > said.wordEnd - said.wordStart;
      const text = isWhole ? said.text : kept.map((word) => word.text).join(' ');
      const before = sentences.at(-1);
      // Its next words follow after a pause that was cut out.
      if (before && said === latest && kept[0]!.index > said.wordStart)
        Object.assign(before, { text: `${before.text} ${text}`, end, wordEnd });
      else
        sentences.push({ index: sentences.length, text, start: timeOf(said.start), end, wordStart, wordEnd });
      latest = said;
    }
    for (const [start, end, speaker] of transcript.speakers ?? [])
      if (end > from && start < to) speakers.push([timeOf(start), timeOf(end), speaker]);
  }
  return {
    ...{ language, words, sentences, provider, transcriptionModel, timing, timingVersion },
    ...(speakers.length > 0 && { speakers }),
  };
}

/** Returns what is said from where a sound begins in a whole one. */
function partOf(transcript: Transcript, { startMs }: SoundName, seconds: number): Transcript {
  const startSeconds = startMs / 1000;
  const cut = { startSeconds, endSeconds: startSeconds + seconds, durationSeconds: seconds };
  return speechOfFilm({ transcript, cuts: [cut] });
}

/** Whether it is known which words are said before this moment and which after it. */
function isClearAt({ sentences, timing, exactRanges = [] }: Transcript, seconds: number): boolean {
  const said = sentences.find(({ start, end }) => start < seconds && end > seconds);
  const isExact = ({ wordStart, wordEnd }: TranscriptSentence) =>
    timing !== 'estimated' || exactRanges.some(({ from, to }) => from <= wordStart && wordEnd <= to);
  return !said || isExact(said);
}

const MOST_WORDLESS_SEC = 30;
/** Where nobody speaks for longer, music may play, over which somebody speaks softly in another sound. */
export function isSpokenThroughout({ words }: Transcript, seconds: number): boolean {
  const ends = [0, ...words.map(({ end }) => end)];
  return ends.every((end, at) => (words[at]?.start ?? seconds) - end <= MOST_WORDLESS_SEC);
}

/** Remembers what was heard in whole sounds, so that no minute of a part is heard again, not even at its edges. */
export function createHeardSpeech(cache: AnswerCache, asked: readonly unknown[]) {
  const keyOf = (wholeId: string) => answerKey(['heard', ...asked], wholeId);
  return {
    note: ({ wholeId }: SoundName, transcript: Transcript) => cache.write(keyOf(wholeId), transcript),

    /** Returns what is said in a part of a sound, or null when that isn't known exactly. */
    async partOf(name: SoundName, seconds: number): Promise<Transcript | null> {
      const whole = name.soundId === name.wholeId ? null : await cache.read(keyOf(name.wholeId));
      const [from, to] = [name.startMs / 1000, name.startMs / 1000 + seconds];
      return isTranscript(whole) && isClearAt(whole, from) && isClearAt(whole, to)
        ? partOf(whole, name, seconds)
        : null;
    },
  };
}

export function createKnownFilms(cache: AnswerCache) {
  const keyOf = (wholeId: string) => answerKey(['film'], wholeId);
  const curves = createKnownCurves(cache, 'film-curves');
  const read = async (wholeId: string) => {
    const transcript = await cache.read(keyOf(wholeId));
    return isTranscript(transcript) ? transcript : null;
  };
  return {
    async note({ wholeId }: SoundName, transcript: Transcript, curve: LevelCurve | null): Promise<void> {
      await cache.write(keyOf(wholeId), transcript);
      if (curve) await curves.note(wholeId, curve);
    },

    /** Returns the id of the film of which this sound is a copy. */
    async findCopied(curve: LevelCurve): Promise<string | null> {
      const ids = await curves.findSame(curve);
      const said = await Promise.all(ids.map(async (id) => (await read(id))?.words.map(({ text }) => text)));
      // Films with the same loud music can differ in what is said under it.
      return new Set(said.map((words) => words?.join(' '))).size === 1 ? ids[0]! : null;
    },

    /** Returns what is said in a film, or in a part of one. Null for any other sound. */
    async speechOf(name: SoundName, seconds: number, language: string): Promise<Transcript | null> {
      const transcript = await read(name.wholeId);
      return transcript?.language === language ? partOf(transcript, name, seconds) : null;
    },
  };
}
