/** Fetches voices whose answers were lost, for as long as the server keeps them. */
import type { AiVoiceAnswer } from '#ai/voice/voice-types.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { auth } from '#ui/account/auth-store.ts';
import { type OrderedVoice, orderedVoices, setOrderedVoice } from './ordered-voices.ts';
import { fetchVoice, isOwnVoice, speakLine, speechOf } from './speak-line.ts';

/** An e-mail address doesn't belong in the page's open storage. */
export const userKey = () => fnv1aKey(auth.get().state?.email ?? '');

const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 5 * 60_000;
/** With these reasons, nothing can arrive any more. */
const ENDS = ['gone', 'invalid'];
const fetching = new Set<string>();

export type Sound = Extract<AiVoiceAnswer, { path: string }>;
type Lay = (voice: OrderedVoice, sound: Sound) => Promise<void>;

async function fetchUntilEnd(key: string, lay?: Lay): Promise<void> {
  for (let pauseMs = FIRST_PAUSE_MS; ; pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS)) {
    await new Promise((done) => setTimeout(done, pauseMs));
    const voice = orderedVoices()[key];
    if (voice?.user !== userKey()) return;
    const answer = await fetchVoice(voice.request);
    // The user may have pressed again meanwhile, and received it.
    if (!orderedVoices()[key]) return;
    if (answer.ok && 'path' in answer && 'clipId' in voice) await lay?.(voice, answer);
    if (answer.ok || ENDS.includes(answer.reason)) return setOrderedVoice(key);
  }
}

export async function fetchLater(key: string, lay?: Lay): Promise<void> {
  if (fetching.has(key)) return;
  fetching.add(key);
  await fetchUntilEnd(key, lay).finally(() => fetching.delete(key));
}

/** Speaks one of several lines. If its answer is lost, it is fetched, and the next press for this line has it. */
export async function speakPart(...[text, how]: Parameters<typeof speakLine>): ReturnType<typeof speakLine> {
  if (!isOwnVoice(how.voice)) return speakLine(text, how);
  const request = speechOf(text, how);
  const key = fnv1aKey(JSON.stringify(request));
  setOrderedVoice(key, { user: userKey(), request });
  const spoken = await speakLine(text, how);
  if (spoken.ok) setOrderedVoice(key);
  else void fetchLater(key);
  return spoken;
}
