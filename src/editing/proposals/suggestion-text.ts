// Collects the text that is sent when clips or pictures are requested: the clip's speech and the user's wishes.
import type { JoinedSeconds } from '#shared/clocks.ts';
import { positiveOr } from '#shared/numbers.ts';
import { MAX_SESSION_INSTRUCTIONS } from '#shared/project/checks/recommendation.ts';
import { type KeptSpan, spanLength } from '#shared/project/cuts/cut-times.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { WISHES } from '../ko-editing.ts';
import { tidy } from '../script/speech.ts';
import { NEGATIONS, STOP_WORDS } from '../script/speech-words.ts';

const MAX_SPOKEN_CHARS = 200;

/** Returns what is said around a moment of the clip, without words that carry no meaning. */
export function spokenTextAround(
  { sentences, language }: Transcript,
  cuts: readonly KeptSpan[],
  moment: JoinedSeconds,
  window = 5,
): string {
  if (!Number.isFinite(moment)) return '';
  const [from, to] = [Math.max(0, moment - window), moment + window];
  const heard = new Set<(typeof sentences)[number]>();
  let at = 0;
  for (const cut of cuts) {
    const rate = positiveOr(cut.rate, 1);
    const start = cut.sourceStart + Math.max(0, from - at) * rate;
    const end = Math.min(cut.sourceEnd, cut.sourceStart + (to - at) * rate);
    at += spanLength(cut);
    if (start >= end) continue;
    for (let place = firstIndex(sentences, (one) => one.end > start); place < sentences.length; place++) {
      if (sentences[place]!.start >= end) break;
      heard.add(sentences[place]!);
    }
  }
  const stopWords = STOP_WORDS[language || 'ko'];
  const words = tidy([...heard].map((sentence) => sentence.text).join(' ')).split(' ');
  const telling = words.filter((word) => {
    const bare = word.toLowerCase().replace(/[^\p{L}\p{N}']/gu, '');
    return NEGATIONS.has(bare) || !stopWords?.has(bare);
  });
  return telling.join(' ').slice(0, MAX_SPOKEN_CHARS).trim();
}

/** Adds a line about what to look for to the user's instructions, if the result is short enough to be sent. */
export function addFocusLine(instructions: string, focus: string, limit = MAX_SESSION_INSTRUCTIONS): string {
  const wanted = focus.trim();
  if (!wanted || instructions.toLowerCase().includes(wanted.toLowerCase())) return instructions;
  const lines = instructions.trim() ? instructions.split('\n') : [];
  const known = lines.findIndex((line) => line.startsWith(`${WISHES.focus}: `));
  const look = lines.findIndex((line) => line.startsWith(`${WISHES.look}: `));
  if (lines.length === 0) lines.push(wanted);
  else if (known >= 0) lines[known] += `, ${wanted}`;
  else lines.splice(look < 0 ? lines.length : look, 0, `${WISHES.focus}: ${wanted}`);
  const next = lines.join('\n');
  return next.length <= limit ? next : instructions;
}
