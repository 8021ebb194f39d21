/**
 * What the server was last asked for each clip, until the answer is in the clip. The same text then gets that answer, also
 * after a restart.
 */
import { same } from '#shared/project/checks/fields.ts';
import type { SayRequest } from '#shared/say-types.ts';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';

type Facts = SayRequest['facts'];
export type Question = Omit<SayRequest, 'requestId'>;

export interface AskedRequest {
  /** The whole text. The page may have read a part of it by itself. */
  typed: string;
  question: Question;
  /** What the answer builds on, after the page has carried out its own part. */
  left: Pick<Facts, 'titleLines' | 'speed'>;
  /** The answer may still come, and the user hasn't written anything else since. */
  isWaiting: boolean;
}

const KEY = 'asked-requests';
const askedFor = (clipId: string) => readAnswers<AskedRequest | null>(KEY)[clipId] ?? null;

export const baseOf = ({ titleLines, speed }: Facts) => ({ titleLines, speed });
export const keepAsked = (clipId: string, asked: AskedRequest | null) => keepAnswer(KEY, clipId, asked);

/** Call this once the answer is saved in the clip. The user may have asked for something else meanwhile. */
export function forgetAsked(clipId: string, typed: string): void {
  if (askedFor(clipId)?.typed === typed) keepAsked(clipId, null);
}

/** Returns what was asked before with the same text, unless the clip has been changed by something else since. */
export function sameQuestion(clipId: string, typed: string, { facts }: Question): Question | null {
  const asked = askedFor(clipId);
  return asked?.typed === typed && same(asked.left, baseOf(facts)) ? asked.question : null;
}

/** Returns the text whose answer may still come. */
export const unansweredText = (clipId: string) => {
  const asked = askedFor(clipId);
  return asked?.isWaiting ? asked.typed : null;
};

/** Call this when the user writes something else. */
export function noteSeen(clipId: string): void {
  const asked = askedFor(clipId);
  if (asked?.isWaiting) keepAsked(clipId, { ...asked, isWaiting: false });
}
