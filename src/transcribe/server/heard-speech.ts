/** Remembers what was heard in whole sounds, so that no minute of a part is heard again, not even at its edges. */
import { clamp } from '#shared/numbers.ts';
import { isTranscript } from '#shared/project/checks/project-normalize.ts';
import {
  roundSeconds,
  type SourceSpan,
  type Transcript,
  type TranscriptSentence,
} from '#shared/project/project-types.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';
import type { SoundName } from './sound-id.ts';

/** Returns what is said in a part of a sound, with times from its beginning. */
function saidBetween(whole: Transcript, from: number, to: number): Transcript {
  const { language, provider, transcriptionModel, timing, timingVersion, speakers } = whole;
  const timeOf = (second: number) => roundSeconds(clamp(second, from, to) - from);
  const inPart = ({ start, end }: SourceSpan) => ({ start: timeOf(start), end: timeOf(end) });
  const isInPart = ({ start, end }: SourceSpan) => (start + end) / 2 >= from && (start + end) / 2 < to;
  const words: Transcript['words'] = [];
  const sentences: TranscriptSentence[] = [];
  for (const said of whole.sentences) {
    const all = whole.words.slice(said.wordStart, said.wordEnd + 1);
    const kept = all.filter(isInPart);
    if (kept.length === 0) continue;
    const wordStart = words.length;
    words.push(...kept.map((word, at) => ({ ...word, ...inPart(word), index: wordStart + at })));
    const text = kept.length === all.length ? said.text : kept.map((word) => word.text).join(' ');
    const place = { index: sentences.length, wordStart, wordEnd: words.length - 1 };
    sentences.push({ ...place, text, ...inPart(said) });
  }
  return {
    ...{ language, words, sentences, provider, transcriptionModel, timing, timingVersion },
    ...(speakers && {
      speakers: speakers
        .filter(([start, end]) => end > from && start < to)
        .map(([start, end, speaker]) => [timeOf(start), timeOf(end), speaker]),
    }),
  };
}

/** Whether it is known which words are said before this moment and which after it. */
function isClearAt({ sentences, timing, exactRanges = [] }: Transcript, seconds: number): boolean {
  const said = sentences.find(({ start, end }) => start < seconds && end > seconds);
  const isExact = ({ wordStart, wordEnd }: TranscriptSentence) =>
    timing !== 'estimated' || exactRanges.some(({ from, to }) => from <= wordStart && wordEnd <= to);
  return !said || isExact(said);
}

export function createHeardSpeech(cache: AnswerCache, asked: readonly unknown[]) {
  const keyOf = ({ wholeId }: SoundName) => answerKey(['heard', ...asked], wholeId);
  const isWhole = ({ soundId, wholeId }: SoundName) => soundId === wholeId;
  return {
    async note(name: SoundName, transcript: Transcript): Promise<void> {
      if (isWhole(name)) await cache.write(keyOf(name), transcript);
    },

    /** Returns what is said in a part of a sound, or null when that isn't known exactly. */
    async partOf(name: SoundName, seconds: number): Promise<Transcript | null> {
      const whole = isWhole(name) ? null : await cache.read(keyOf(name));
      const [from, to] = [name.startMs / 1000, name.startMs / 1000 + seconds];
      return isTranscript(whole) && isClearAt(whole, from) && isClearAt(whole, to)
        ? saidBetween(whole, from, to)
        : null;
    },
  };
}
