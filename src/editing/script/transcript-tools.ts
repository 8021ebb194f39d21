// Makes transcripts from texts instead of speech, and answers small questions about what is said.
import type { JoinedSeconds } from '#shared/clocks.ts';
import { positiveOr } from '#shared/numbers.ts';
import { cutSpans, spanLength } from '#shared/project/cuts/cut-times.ts';
import {
  type Clip,
  roundSeconds,
  type Transcript,
  type TranscriptSentence,
} from '#shared/project/project-types.ts';
import { type LineLimits, lineEnds, type TimedLine, textOf } from './caption-lines.ts';
import { endsWithMark, tidy } from './speech.ts';
import { STOP_WORDS } from './speech-words.ts';

const lettersIn = (text: string) => text.match(/[\p{L}\p{N}]/gu)?.length ?? 0;

/** Makes a transcript from lines with times, such as those of a subtitle file. Longer words get more time. */
export function transcriptFromLines(lines: readonly TimedLine[]): Transcript {
  const transcript: Transcript = { language: '', words: [], sentences: [] };
  const { words, sentences } = transcript;
  for (const line of lines) {
    const texts = line.text.split(/\s+/).filter(Boolean);
    if (texts.length === 0) continue;
    const wordStart = words.length;
    const duration = Math.max(0, line.end - line.start);
    const letters = lettersIn(line.text);
    const all = letters || texts.length;
    let before = 0;
    for (const text of texts) {
      const start = roundSeconds(line.start + (duration * before) / all);
      before += letters > 0 ? lettersIn(text) : 1;
      const end = Math.max(start, roundSeconds(line.start + (duration * before) / all));
      words.push({ index: words.length, text, start, end, p: 1 });
    }
    sentences.push({
      index: sentences.length,
      text: texts.join(' '),
      start: roundSeconds(line.start),
      end: roundSeconds(line.start + duration),
      wordStart,
      wordEnd: words.length - 1,
    });
  }
  return transcript;
}

/** The transcript of a text that somebody wrote, with the language that it seems to have. */
export function writtenTranscript(lines: readonly TimedLine[]): Transcript {
  const language = guessLanguage(lines.map(({ text }) => text).join(' ')) ?? 'ko';
  return { ...transcriptFromLines(lines), language };
}

/**
 * Whether the lines of a text without times were spread over the video. They follow each other without a pause, and
 * their words have full confidence, which speech recognition never reports.
 */
export const isSpreadText = ({ words, sentences, provider, timing }: Transcript): boolean =>
  !provider &&
  !timing &&
  words.every(({ p }) => p === 1) &&
  sentences.every(({ start }, place) => place === 0 || start === sentences[place - 1]!.end);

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
