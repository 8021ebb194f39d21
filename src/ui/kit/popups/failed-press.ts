// Tells the user that a press did nothing, where the screen itself has no place for it.
import { asRecord } from '#shared/record.ts';
import { createStore } from '../state/store.ts';
import { rejectionText } from '../words/ko-reasons.ts';

/** What is said when a press failed, by what it was for. */
const SENTENCES = {
  other: '잘 안됐어요. 다시 해 주세요',
  page: '페이지를 열지 못했어요. 기본 브라우저를 확인해 주세요',
  file: '파일이 그 자리에 없어요. 옮겼거나 지운 것 같아요',
  keep: '저장하지 못했어요. 디스크 자리를 확인하고 다시 해 주세요',
} as const;

/** A new record for each failure, so that the same sentence stays longer after another press. */
export const failedPress = createStore<{ told: { text: string } | null }>({ told: null });

export const tellFailedPress = (text: string) => failedPress.set({ told: { text } });

/** Waits for what a press asked of the core, and tells the user if it failed. Returns null for a rejected call. */
export async function pressed<Answer>(
  call: Promise<Answer>,
  purpose: keyof typeof SENTENCES = 'other',
): Promise<Answer | null> {
  try {
    const answer = await call;
    const { ok, opened, canceled } = asRecord(answer) ?? {};
    if ((ok === false || opened === false) && !canceled) tellFailedPress(SENTENCES[purpose]);
    return answer;
  } catch (error) {
    tellFailedPress(rejectionText(error, SENTENCES[purpose]));
    return null;
  }
}
