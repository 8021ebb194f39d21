// Reads transcribed speech: where a sentence ends, where a line may break, and which tokens are no words.
import { isBadKoreanBreak } from '#captions/korean-breaks.ts';
import { isShortened } from '#shared/letters.ts';
import type { TranscriptWord } from '#shared/project/project-types.ts';
import { FILLERS } from './speech-words.ts';

const SENTENCE_MARK = /[.!?…。！？]["'”’)\]」』]*$/;
/** Speech recognition often omits punctuation, but the endings of Korean verbs show where a sentence ends. */
const KOREAN_ENDING =
  /(?:니다|(?<![필중수주개소동강])요|죠|[습입합됩갑]니까|[았었했겠있없같]다|[한된간온른든]다)$/;
const COMMA = /[,，、;:]["'”’)]*$/;
const KOREAN_CLAUSE = /(?:[하되이]고|며|[어아해]서|[으하되]면|[는은한인]데|지만|니까|때문에)$/;
/** After a silence this long, a speaker has finished a thought. */
export const THOUGHT_PAUSE_SECONDS = 0.4;

export const tidy = (text: string) => text.replace(/\s+/g, ' ').trim();

export const endsWithMark = (text: string) => SENTENCE_MARK.test(text.trim());
export const endsSentence = (text: string) => endsWithMark(text) || KOREAN_ENDING.test(text.trim());

/**
 * A sentence also ends at a comma or without a mark where its verb has a final ending: "가계부를 안 써도 돼요, 잔액만 보면
 * 되니까", "진짜로요 빵을 좋아하면 사 드세요".
 */
const SENTENCE_GAP =
  /(?<=[.?!…]["'”’]?)\s+|(?<=(?:니다|습니까|[어아여해워려켜쳐져겨셔춰둬놔꺼써커에예세네데래대게까돼로봐줘]요|[가와나]요|[가-힣][고구이]요|거든요|죠),?)\s+/;
export function splitSentences(text: string): string[] {
  const sentences: string[] = [];
  for (const part of text.split(SENTENCE_GAP)) {
    const last = sentences.at(-1);
    if (last !== undefined && isShortened(last, part)) sentences[sentences.length - 1] = `${last} ${part}`;
    else sentences.push(part);
  }
  return sentences;
}
export const sentencesIn = (text: string) => splitSentences(text).map((part) => part.replace(/,$/, ''));

/** Returns the whole clauses at the beginning of a text that fit into `room` characters; empty when none does. */
export function clausesWithin(text: string, room: number): string {
  const words = text.split(' ');
  const fits = (count: number) => words.slice(0, count).join(' ').length <= room;
  const endsClause = (word: string) => endsSentence(word) || COMMA.test(word) || KOREAN_CLAUSE.test(word);
  const last = words.findLastIndex((word, at) => fits(at + 1) && endsClause(word));
  return words.slice(0, last + 1).join(' ');
}

type SpokenWord = Pick<TranscriptWord, 'text' | 'start' | 'end'>;

/** Rates a line break after a word. Higher is better. */
export function breakScore(word: SpokenWord, next?: SpokenWord): number {
  const { text, end } = word;
  const pause = next && next.start - end >= THOUGHT_PAUSE_SECONDS ? 1 : 0;
  if (endsWithMark(text)) return 4 + pause;
  if (KOREAN_ENDING.test(text)) return 3 + pause;
  if (COMMA.test(text)) return 2 + pause;
  if (KOREAN_CLAUSE.test(text)) return 1 + pause;
  return next && isBadKoreanBreak(text, next.text) ? -1 : pause;
}

export function isFiller(text: string, language = 'ko'): boolean {
  const bare = text.toLowerCase().replace(/[^\p{L}ー]/gu, '');
  return FILLERS[language || 'ko']?.test(bare) ?? false;
}
