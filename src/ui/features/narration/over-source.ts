/**
 * Lays a new voice over the source's sound. A voice whose answer was lost, or whose window was closed, is fetched in the
 * background for as long as the server keeps it.
 */
import type { AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { same } from '#shared/project/checks/fields.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { Patch } from '#shared/project/edit-commands.ts';
import { type Clip, clipSpeed, type Design } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { auth } from '#ui/account/auth-store.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { REVOICE_TEXTS as TEXTS, VOICE_FAILURES } from './ko-narration.ts';
import { placeNarration } from './narration-actions.ts';
import { type Job, narrating } from './narration-store.ts';
import { type OrderedVoice, orderedVoices, setOrderedVoice } from './ordered-voices.ts';
import { askVoice, fetchVoice } from './speak-line.ts';

/** What a voice is made for: the cuts with their speed and pauses. */
const voicedPartsOf = (clip: Clip) => ({
  cuts: cutSpans(clip).map(({ sourceStart, sourceEnd, rate }) => ({ sourceStart, sourceEnd, rate })),
  speed: clipSpeed(clip),
  pauses: clip.design.silenceTrimMode,
});
export const hasSameCuts = (one: Clip, other: Clip) => same(voicedPartsOf(one), voicedPartsOf(other));

const overSource = (path: string): Patch<Design> => ({
  narration: { path, from: 0, volume: 1 },
  sourceVolume: 0,
});

const LATE_KEY = 'qx.late-voices';
/** Voices by clip id whose clips were changed before they arrived. They are paid for, so they outlive the window. */
export const lateVoices = createStore({
  paths: (asRecord(readKept(LATE_KEY)) ?? {}) as Readonly<Record<string, string | undefined>>,
});

function setLateVoice(clipId: string, path?: string): void {
  const paths = { ...lateVoices.get().paths, [clipId]: path };
  lateVoices.set({ paths });
  writeKept(LATE_KEY, paths);
}

export function putLateVoice(clipId: string): void {
  const path = lateVoices.get().paths[clipId];
  if (path) editor.dispatch({ type: 'set-design', clipId, design: overSource(path) });
  setLateVoice(clipId);
}

/** An e-mail address doesn't belong in the page's open storage. */
const userKey = () => fnv1aKey(auth.get().state?.email ?? '');

/** Returns whether the voice was laid into its clip. Otherwise it waits there for the user. */
async function lay({ projectId, clipId, parts }: OrderedVoice, path: string, isFor = (_: Clip) => true) {
  const placed = await placeNarration({ projectId, clip: { id: clipId } }, (clip) =>
    same(parts, voicedPartsOf(clip)) && isFor(clip) ? overSource(path) : null,
  );
  const isPlaced = placed === 'placed';
  setLateVoice(clipId, isPlaced ? undefined : path);
  const action = { label: TEXTS.useLate, onClick: () => putLateVoice(clipId) };
  if (!isPlaced && editor.get().project.id === projectId) editor.say(TEXTS.late, { action });
  return isPlaced;
}

/** Returns null when the voice has arrived too late and waits for the user. */
export async function putOver({ projectId, clip }: Job, request: AiVoiceRequest) {
  const voice: OrderedVoice = {
    user: userKey(),
    projectId,
    clipId: clip.id,
    parts: voicedPartsOf(clip),
    narration: clip.design.narration?.path,
    request,
  };
  const key = fnv1aKey(JSON.stringify([clip.id, request]));
  setOrderedVoice(key, voice);
  const answer = await askVoice(request);
  if (!answer.ok) {
    void fetchLater(key);
    return answer;
  }
  const isPlaced = 'path' in answer && (await lay(voice, answer.path));
  setOrderedVoice(key);
  if (!('path' in answer)) return { ok: false, failure: VOICE_FAILURES.retry! } as const;
  return isPlaced ? answer : null;
}

const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 5 * 60_000;
/** With these reasons, nothing can arrive any more. */
const ENDS = ['gone', 'invalid'];
const fetching = new Set<string>();

async function fetchUntilEnd(key: string): Promise<void> {
  for (let pauseMs = FIRST_PAUSE_MS; ; pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS)) {
    await new Promise((done) => setTimeout(done, pauseMs));
    const voice = orderedVoices()[key];
    if (voice?.user !== userKey()) return;
    const answer = await fetchVoice(voice.request);
    // The user may have pressed again meanwhile, and received it.
    if (!orderedVoices()[key]) return;
    if (answer.ok && 'path' in answer) {
      const { projectId, clipId, narration, request } = voice;
      const isPlaced = await lay(voice, answer.path, ({ design }) => design.narration?.path === narration);
      if (isPlaced) {
        const [place, text] =
          request.step === 'dub' ? (['dub', TEXTS.dubbed] as const) : (['change', TEXTS.changed] as const);
        // The panel still says that the voice hasn't come.
        narrating.set({ told: { clipId, place, outcome: { text } } });
        if (editor.get().project.id === projectId) editor.say(text);
      }
    }
    if (answer.ok || ENDS.includes(answer.reason)) return setOrderedVoice(key);
  }
}

async function fetchLater(key: string): Promise<void> {
  if (fetching.has(key)) return;
  fetching.add(key);
  await fetchUntilEnd(key).finally(() => fetching.delete(key));
}

/** Fetches what this user ordered before the window was closed. */
export function fetchOrderedVoices(): void {
  for (const key of Object.keys(orderedVoices())) void fetchLater(key);
}
