// Makes transcripts from texts instead of speech, and answers small questions about what is said.
import type { JoinedSeconds } from '#shared/clocks.ts';
import { positiveOr } from '#shared/numbers.ts';
import { cutSpans, spanLength } from '#shared/project/cuts/cut-times.ts';
import {
  type Clip,
  roundSeconds,
  type SourceSpan,
  type Transcript,
  type TranscriptSentence,
} from '#shared/project/project-types.ts';
import { type LineLimits, lineEnds, type TimedLine, textOf } from './caption-lines.ts';
import { endsWithMark, tidy } from './speech.ts';
import { STOP_WORDS } from './speech-words.ts';

const lettersIn = (text: string) => text.match(/[\p{L}\p{N}]/gu)?.length ?? 0;

/** Divides a time among words. Longer words get more of it. */
export function spreadWords(texts: readonly string[], { start, end }: SourceSpan): SourceSpan[] {
  const letters = texts.map(lettersIn);
  const all = letters.reduce((sum, count) => sum + count, 0);
  let before = 0;
  const reached = () => roundSeconds(start + ((end - start) * before) / (all || texts.length));
  return letters.map((count) => {
    const from = reached();
    before += all > 0 ? count : 1;
    return { start: from, end: Math.max(from, reached()) };
  });
}

/** Makes a transcript from lines with times, such as those of a subtitle file. */
export function transcriptFromLines(lines: readonly TimedLine[]): Transcript {
  const transcript: Transcript = { language: '', words: [], sentences: [] };
  const { words, sentences } = transcript;
  for (const line of lines) {
    const texts = line.text.split(/\s+/).filter(Boolean);
    if (texts.length === 0) continue;
    const wordStart = words.length;
    const span = { start: line.start, end: Math.max(line.start, line.end) };
    for (const [place, { start, end }] of spreadWords(texts, span).entries())
      words.push({ index: words.length, text: texts[place]!, start, end, p: 1 });
    sentences.push({
      index: sentences.length,
      text: texts.join(' '),
      start: roundSeconds(span.start),
      end: roundSeconds(span.end),
      wordStart,
      wordEnd: words.length - 1,
    });
  }
  return transcript;
}

/**
 * The transcript of a text that somebody wrote, with the language that it seems to have. It is empty for one that we don't
 * recognise, since a text called Korean isn't offered in Korean.
 */
export function writtenTranscript(lines: readonly TimedLine[]): Transcript {
  const text = lines.map((line) => line.text).join(' ');
  const isOther = /\p{L}/u.test(text) && !/\p{Script=Hangul}/u.test(text);
  return { ...transcriptFromLines(lines), language: guessLanguage(text) ?? (isOther ? '' : 'ko') };
}

/** A line of a spread text lasts about as long as expected, also after some of its words were corrected. */
const SPREAD_SECONDS = 0.5;
const SPREAD_SHARE = 0.1;

/**
 * Whether the lines of a text without times were spread over the video. They follow each other without a pause, each
 * lasts as long as its text, and their words have full confidence, which speech recognition never reports.
 */
export function isSpreadText({ words, sentences, provider, timing }: Transcript): boolean {
  if (provider || timing || words.some(({ p }) => p !== 1)) return false;
  const duration = sentences.at(-1)?.end ?? 0;
  // The time is divided among lines by their characters, and within a long line by the letters of its words.
  const measures = [(text: string) => text.length, lettersIn].map((sizeOf) => {
    const all = sentences.reduce((sum, { text }) => sum + sizeOf(text), 0);
    return (text: string) => (duration * sizeOf(text)) / all;
  });
  return sentences.every(({ text, start, end }, place) => {
    const isAsLong = measures.some((expectedFor) => {
      const expected = expectedFor(text);
      return Math.abs(end - start - expected) < Math.max(SPREAD_SECONDS, SPREAD_SHARE * expected);
    });
    return isAsLong && start === (sentences[place - 1]?.end ?? 0);
  });
}

const LEAST_LETTERS = 20;
const LANGUAGE_SHARE = 0.5;
const FEW = 0.1;
const SCRIPTS = {
  hangul: /[\u1100-\u11ff\u3130-\u318f\uac00-\ud7a3]/gu,
  kana: /[\u3040-\u30ff\u31f0-\u31ff\uff66-\uff9f]/gu,
  ideographs: /[\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff]/gu,
  latin: /[A-Za-z\u00c0-\u024f]/gu,
};

/** Returns null when the text is too short or in another language. */
export function guessLanguage(text: string): 'ko' | 'ja' | 'zh' | 'en' | null {
  const letters = text.match(/\p{L}/gu)?.length ?? 0;
  if (letters < LEAST_LETTERS) return null;
  const share = (script: RegExp) => (text.match(script)?.length ?? 0) / letters;
  const [hangul, kana] = [share(SCRIPTS.hangul), share(SCRIPTS.kana)];
  if (hangul > LANGUAGE_SHARE) return 'ko';
  if (kana > FEW && hangul < FEW) return 'ja';
  if (share(SCRIPTS.ideographs) > LANGUAGE_SHARE && kana === 0) return 'zh';
  if (share(SCRIPTS.latin) <= LANGUAGE_SHARE) return null;
  const words = text.toLowerCase().match(/[a-z\u00c0-\u024f']+/gu) ?? [];
  return words.filter((word) => STOP_WORDS.en?.has(word)).length > words.length * FEW ? 'en' : null;
}

/** Limits of a caption line: about what a speaker says in one breath. */
const SPOKEN_LINE: LineLimits = {
  maxSeconds: 8,
  preferredSeconds: 6.5,
  leastSeconds: 2,
  idealSeconds: 4.5,
  maxChars: 60,
  leastWords: 3,
};

/**
 * Divides the very long sentences of a transcript without punctuation. Returns the same object when it has punctuation.
 */
export function splitLongSentences(transcript: Transcript): Transcript {
  const { words, sentences } = transcript;
  if (sentences.some((sentence) => endsWithMark(sentence.text))) return transcript;
  const split = sentences.flatMap((sentence): Omit<TranscriptSentence, 'index'>[] => {
    const own = words.slice(sentence.wordStart, sentence.wordEnd + 1);
    const isWhole = own.length === sentence.wordEnd - sentence.wordStart + 1 && textOf(own) === sentence.text;
    const ends = isWhole ? lineEnds(own, SPOKEN_LINE) : [];
    if (ends.length < 2) return [sentence];
    return ends.map((last, place) => {
      const first = place === 0 ? 0 : ends[place - 1]! + 1;
      const part = own.slice(first, last + 1);
      return {
        text: textOf(part),
        start: part[0]!.start,
        end: part.at(-1)!.end,
        wordStart: sentence.wordStart + first,
        wordEnd: sentence.wordStart + last,
      };
    });
  });
  if (split.length === sentences.length) return transcript;
  return { ...transcript, sentences: split.map((sentence, index) => ({ ...sentence, index })) };
}

const MAX_LABEL_CHARS = 12;

/** Returns one or two words that are said at a moment of the clip. */
export function captionLabelAt(clip: Clip, time: JoinedSeconds): string | null {
  if (!Number.isFinite(time)) return null;
  let rest = time;
  for (const [place, span] of cutSpans(clip).entries()) {
    const length = spanLength(span);
    if (rest >= length) {
      rest -= length;
      continue;
    }
    const at = rest * positiveOr(span.rate, 1);
    const line = clip.segments[place]!.captions.find(
      ({ excluded, hidden, text, fromSeconds, toSeconds }) =>
        !excluded && !hidden && text.trim() && fromSeconds <= at && at < toSeconds,
    );
    return line ? labelOf(tidy(line.text)) : null;
  }
  return null;
}

function labelOf(text: string): string | null {
  const words = text.split(' ').map((word) => Array.from(word));
  const label = words[0]!.slice(0, MAX_LABEL_CHARS);
  for (const word of words.slice(1)) {
    if (label.length + 1 + word.length > MAX_LABEL_CHARS) break;
    label.push(' ', ...word);
  }
  return label.join('').replace(/[,.·…]+$/, '') || null;
}
