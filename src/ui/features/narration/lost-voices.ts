/** Fetches voices whose answers were lost, for as long as the server keeps them. */
import type { AiVoiceAnswer } from '#ai/voice/voice-types.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { userKey } from '#ui/account/auth-store.ts';
import { repeatLater } from '#ui/kit/state/repeat-later.ts';
import { forgetOnceSaved, type OrderedVoice, orderedVoices, setOrderedVoice } from './ordered-voices.ts';
import { fetchVoice, isOwnVoice, speakLine, speechOf } from './speak-line.ts';

/** With these reasons, nothing can arrive any more. */
const ENDS = ['gone', 'invalid'];

export type Sound = Extract<AiVoiceAnswer, { path: string }>;
type Lay = (voice: OrderedVoice, sound: Sound) => Promise<void>;

export const fetchLater = (key: string, lay?: Lay): Promise<void> =>
  repeatLater(key, async () => {
    const asked = orderedVoices()[key];
    if (asked?.user !== userKey()) return true;
    const answer = await fetchVoice(asked.request);
    // The user may have pressed again meanwhile, and received it.
    const voice = orderedVoices()[key];
    if (!voice) return true;
    if (answer.ok && 'path' in answer && 'clipId' in voice) await lay?.(voice, answer);
    const isOver = answer.ok || ENDS.includes(answer.reason);
    if (isOver) await forgetOnceSaved(key);
    return isOver;
  });

/** Speaks one of several lines. If its answer is lost, it is fetched, and the next press for this line has it. */
export async function speakPart(...asked: Parameters<typeof speakLine>): ReturnType<typeof speakLine> {
  if (!isOwnVoice(asked[1].voice)) return speakLine(...asked);
  const request = speechOf(...asked);
  const key = fnv1aKey(JSON.stringify(request));
  setOrderedVoice(key, { user: userKey(), request });
  const spoken = await speakLine(...asked);
  if (spoken.ok) setOrderedVoice(key);
  else void fetchLater(key);
  return spoken;
}
