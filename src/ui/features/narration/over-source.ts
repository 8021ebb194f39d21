/**
 * Lays a new voice over the source's sound. A voice whose answer was lost, or whose window was closed, is fetched in the
 * background for as long as the server keeps it.
 */
import type { AiVoiceAnswer, AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { same } from '#shared/project/checks/fields.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { Patch } from '#shared/project/edit-commands.ts';
import { type Clip, clipSpeed, type Design } from '#shared/project/project-types.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { auth } from '#ui/account/auth-store.ts';
import { SAVE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { readAnswers } from '#ui/kit/state/kept-answers.ts';
import { writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { REVOICE_TEXTS as TEXTS, VOICE_FAILURES } from './ko-narration.ts';
import { placeNarration } from './narration-actions.ts';
import { failure, type Job, type JobPlace, narrating } from './narration-store.ts';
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

interface LaidVoice {
  path: string;
  /** What the user is told once the voice lies over the source. */
  outcome: Outcome;
  /** The part of it that tells what the voice lacks. Nothing is heard there, because the source's sound is off. */
  lacks: string;
  place: JobPlace;
}

const LATE_KEY = 'late-voices';
/** Voices by clip id whose clips were changed before they arrived. They are paid for, so they outlive the window. */
export const lateVoices = createStore({
  voices: readAnswers(LATE_KEY) as Readonly<Record<string, LaidVoice | undefined>>,
});

function setLateVoice(clipId: string, voice?: LaidVoice): void {
  const voices = { ...lateVoices.get().voices, [clipId]: voice };
  lateVoices.set({ voices });
  writeKept(LATE_KEY, voices);
}

/** Replaces what the panel says, for example that the voice hasn't come. */
function tell(projectId: string, clipId: string, { outcome, place }: LaidVoice): void {
  narrating.set({ told: { clipId, place, outcome } });
  if (editor.get().project.id === projectId)
    editor.say(outcome.text, { tone: outcome.failed ? 'fail' : undefined });
}

export function putLateVoice(clipId: string): void {
  const voice = lateVoices.get().voices[clipId];
  setLateVoice(clipId);
  const design = voice && overSource(voice.path);
  if (design && editor.dispatch({ type: 'set-design', clipId, design }))
    tell(editor.get().project.id, clipId, voice);
}

/** An e-mail address doesn't belong in the page's open storage. */
const userKey = () => fnv1aKey(auth.get().state?.email ?? '');

const sentences = (...texts: unknown[]) => texts.filter(Boolean).join('. ');

type Sound = Extract<AiVoiceAnswer, { path: string }>;

function laidVoice({ request, leftOut = 0 }: OrderedVoice, { path, cut, trimmed }: Sound): LaidVoice {
  if (request.step !== 'dub') {
    const lacks = cut ? TEXTS.changedPartly : '';
    return { path, place: 'change', lacks, outcome: lacks ? failure(lacks) : { text: TEXTS.changed } };
  }
  const lacks = sentences(leftOut && TEXTS.leftOut(leftOut), trimmed && TEXTS.trimmed(trimmed));
  return {
    path,
    place: 'dub',
    lacks,
    outcome: { text: sentences(TEXTS.dubbed, lacks), failed: leftOut > 0 },
  };
}

/** Returns null when the voice has arrived too late. It then waits at its clip for the user. */
async function lay(
  ordered: OrderedVoice,
  sound: Sound,
  isFor = (_: Clip) => true,
): Promise<LaidVoice | null> {
  const { projectId, clipId, parts } = ordered;
  const voice = laidVoice(ordered, sound);
  const placed = await placeNarration({ projectId, clip: { id: clipId } }, (clip) => {
    if (same(parts, voicedPartsOf(clip)) && isFor(clip)) return overSource(sound.path);
    // A press and the background may have received the same voice.
    const { narration } = clip.design;
    if (narration?.path === sound.path) return { narration };
    // After a full disk this may be a later try, of which nobody hears.
    setLateVoice(clipId, voice);
    return null;
  });
  const isLate = placed !== 'placed' && placed !== 'waiting';
  setLateVoice(clipId, isLate ? voice : undefined);
  if (placed === 'waiting') return { ...voice, outcome: failure(sentences(SAVE_TEXTS.waiting, voice.lacks)) };
  const action = { label: TEXTS.useLate, onClick: () => putLateVoice(clipId) };
  if (isLate && editor.get().project.id === projectId) editor.say(TEXTS.late, { action });
  return isLate ? null : voice;
}

/**
 * Returns what to tell the user, or null when the voice has arrived too late and waits for him. `leftOut` is the number
 * of lines for which the request had no room.
 */
export async function putOver(
  { projectId, clip }: Job,
  request: AiVoiceRequest,
  leftOut?: number,
): Promise<Outcome | null> {
  const voice: OrderedVoice = {
    user: userKey(),
    projectId,
    clipId: clip.id,
    parts: voicedPartsOf(clip),
    narration: clip.design.narration?.path,
    request,
    leftOut,
  };
  const key = fnv1aKey(JSON.stringify([clip.id, request]));
  setOrderedVoice(key, voice);
  const answer = await askVoice(request);
  if (!answer.ok) {
    void fetchLater(key);
    return failure(answer.failure);
  }
  const laid = 'path' in answer ? await lay(voice, answer) : { outcome: failure(VOICE_FAILURES.retry!) };
  setOrderedVoice(key);
  return laid?.outcome ?? null;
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
      const { projectId, clipId, narration } = voice;
      const laid = await lay(voice, answer, ({ design }) => design.narration?.path === narration);
      if (laid) tell(projectId, clipId, laid);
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
