/**
 * Lays the user's voice and others into their clips: as narration, or over the source's sound. A voice whose answer was
 * lost, or whose window was closed, is fetched in the background for as long as the server keeps it.
 */
import type { AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { chosenCuts } from '#editing/cuts/chosen-cuts.ts';
import { withoutGaps } from '#editing/narration/lines.ts';
import { dubLines } from '#editing/translation/dub-lines.ts';
import { translationLanguageOf } from '#editing/translation/translate-captions.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Clip, Narration, Project } from '#shared/project/project-types.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { userKey } from '#ui/account/auth-store.ts';
import { SAVE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { NARRATION_TEXTS, REVOICE_TEXTS as TEXTS, VOICE_FAILURES } from './ko-narration.ts';
import { fetchLater, type Sound } from './lost-voices.ts';
import { commit, type LatestClip, offerEarlierVoice, placeNarration } from './narration-actions.ts';
import {
  earlierVoicesOf,
  failure,
  fitsCuts,
  type HeardVoice,
  type Job,
  type JobPlace,
  keepLateVoice,
  manner,
  narrating,
  noteVoiceCuts,
  runSpeaking,
  setFailed,
  textOf,
} from './narration-store.ts';
import { forgetOnceSaved, type OrderedVoice, orderedVoices, setOrderedVoice } from './ordered-voices.ts';
import { cutRecording, recordingOf, wordsBesidePauses } from './recorded-voice.ts';
import { askVoice, isOwnVoice, speakLine, speechOf, spokenLine, wishOf } from './speak-line.ts';

const overSource = (path: string, recording?: Narration['recording']) => ({
  narration: { path, from: 0, volume: 1, ...(recording && { recording }) },
  sourceVolume: 0,
});

/** `recording` is given for a sound that was cut from an earlier one. */
type CutSound = Sound & Pick<Narration, 'recording'>;

interface ArrivedVoice {
  design: HeardVoice;
  /** What the user is told once the voice lies in the clip. */
  outcome: Outcome;
  /** The part of it that tells what the voice lacks. Nothing is heard there, because the source's sound is off. */
  lacks: string;
}

const placeOf = ({ wish, request }: OrderedVoice): JobPlace =>
  wish ? 'text' : request.step === 'dub' ? 'dub' : 'change';

const sentences = (...texts: unknown[]) => texts.filter(Boolean).join('. ');

async function arrivedVoice(ordered: OrderedVoice, sound: CutSound): Promise<ArrivedVoice | null> {
  const { path, cut, trimmed } = sound;
  const { request, wish, leftOut = 0 } = ordered;
  if (wish) {
    const line = await spokenLine(wish, { path });
    const narration = line && { path, from: 0, volume: 1, lines: [line] };
    return narration && { design: { narration }, lacks: '', outcome: { text: NARRATION_TEXTS.done } };
  }
  const design = overSource(path, sound.recording ?? recordingOf(request, sound));
  if (request.step !== 'dub') {
    const lacks = cut ? TEXTS.changedPartly : '';
    return { design, lacks, outcome: lacks ? failure(lacks) : { text: TEXTS.changed } };
  }
  const lacks = sentences(leftOut && TEXTS.leftOut(leftOut), trimmed && TEXTS.trimmed(trimmed));
  return { design, lacks, outcome: { text: sentences(TEXTS.dubbed, lacks), failed: leftOut > 0 } };
}

/** Whether a dub says what the clip's translation says now. Subtitles in another language tell nothing about it. */
function saysSame({ request }: OrderedVoice, clip: Clip): boolean {
  if (request.step !== 'dub' || translationLanguageOf(clip) !== request.lang) return true;
  const textsOf = (lines: readonly { text: string }[]) => lines.map(({ text }) => text);
  return same(textsOf(request.lines), textsOf(dubLines(clip, request.lang)));
}

/**
 * Returns what to tell the user, or null when the voice has arrived too late. It then waits among the clip's earlier voices.
 */
async function lay(
  ordered: OrderedVoice,
  sound: CutSound,
  isFor = (_: Clip) => true,
): Promise<Outcome | null> {
  const { projectId, clipId, parts, wish } = ordered;
  const voice = await arrivedVoice(ordered, sound);
  if (!voice) return null;
  const { design, outcome, lacks } = voice;
  if (!wish) noteVoiceCuts(sound.path, parts);
  const designFor = (clip: Clip, project: Project) => {
    if (fitsCuts(sound.path, project, clip) && saysSame(ordered, clip) && isFor(clip)) return design;
    // A press and the background may have received the same voice.
    const { narration } = clip.design;
    if (narration?.path === sound.path) return { narration };
    // After a full disk this may be a later try, of which nobody hears.
    keepLateVoice(clipId, { sourceVolume: clip.design.sourceVolume, ...design });
    return null;
  };
  const placed = await placeNarration({ projectId, clip: { id: clipId } }, designFor, true);
  if (placed === 'placed') return outcome;
  if (placed === 'waiting') return failure(sentences(SAVE_TEXTS.waiting, lacks));
  // An undo may bring a deleted clip back.
  keepLateVoice(clipId, design);
  const clip = editor.get().project.clips.find(({ id }) => id === clipId);
  if (clip) offerEarlierVoice(clip, TEXTS.late, NARRATION_TEXTS.earlierVoice);
  else if (editor.get().project.id === projectId) editor.say(TEXTS.late);
  return null;
}

/** Fields of a request that are measured anew at each press. */
const MEASURED = ['spans', 'clipSeconds', 'start', 'end'];

/**
 * The order is known to the next page until `setOrderedVoice` forgets its key. If the same is still on its way, its
 * request is repeated as it was, since other times would make it a new order.
 */
function noteOrdered(
  { projectId, clip }: Pick<Job, 'projectId' | 'clip'>,
  request: AiVoiceRequest,
  more: Pick<OrderedVoice, 'parts' | 'leftOut' | 'wish'>,
): { key: string; voice: OrderedVoice } {
  const user = userKey();
  const wish = JSON.stringify([user, clip.id, more.parts, request], (name, value) =>
    MEASURED.includes(name) ? undefined : value,
  );
  const key = fnv1aKey(wish);
  const voice: OrderedVoice = {
    user,
    projectId,
    clipId: clip.id,
    narration: clip.design.narration?.path,
    request: orderedVoices()[key]?.request ?? request,
    ...more,
  };
  for (const [other, earlier] of Object.entries(orderedVoices()))
    if (earlier && 'clipId' in earlier && earlier.projectId === projectId && earlier.clipId === clip.id)
      setOrderedVoice(other, { ...earlier, isOutdated: true });
  setOrderedVoice(key, voice);
  return { key, voice };
}

/**
 * Cuts the wanted voice from one that the clip has or had. Null when none of them says all that the film says now. One that
 * fits whole is known to the core, which also tells what it lacks.
 */
async function fromRecordings(
  { project, clip }: LatestClip,
  request: AiVoiceRequest,
  film: StageTimeMap,
): Promise<CutSound | null> {
  if (request.step !== 'change' || request.besides) return null;
  const heard = [...earlierVoicesOf(clip).map(({ narration }) => narration), clip.design.narration];
  for (const { recording } of heard.reverse().filter((narration) => narration !== undefined)) {
    if (!recording || !('voice' in recording) || recording.voice !== request.voiceId) continue;
    const path = await cutRecording(recording, film, wordsBesidePauses(project, clip));
    if (path && path !== recording.path) return { ok: true, path, recording };
  }
  return null;
}

/** The sound that was paid for. */
const paidPath = ({ path, recording }: Pick<Narration, 'path' | 'recording'>) => recording?.path ?? path;

/**
 * Orders a voice for this state of the job's clip, unless a recording has all that its film says. Returns what to tell the
 * user, or null when the voice has arrived too late and waits for him. `leftOut` is the number of lines for which the
 * request had no room. `makeAnother` is offered when the clip already has the voice, and gets its path.
 */
export async function putOver(
  job: Job,
  { project, clip }: LatestClip,
  request: AiVoiceRequest,
  film: StageTimeMap,
  { leftOut, makeAnother }: { leftOut?: number; makeAnother(besides: string): unknown },
): Promise<Outcome | null> {
  const parts = chosenCuts(project, clip);
  const { key, voice } = noteOrdered({ projectId: job.projectId, clip }, request, { parts, leftOut });
  const answer = (await fromRecordings({ project, clip }, request, film)) ?? (await askVoice(voice.request));
  if (!answer.ok) {
    void fetchOrdered(key);
    return answer.isLate ? COMING : failure(answer.failure);
  }
  const outcome = 'path' in answer ? await lay(voice, answer) : failure(VOICE_FAILURES.retry!);
  void forgetOnceSaved(key);
  const { narration } = clip.design;
  const isSame = narration && 'path' in answer && paidPath(answer) === paidPath(narration);
  if (isSame && editor.get().clip?.id === clip.id)
    editor.say(TEXTS.same, {
      action: { label: TEXTS.makeAnother, onClick: () => makeAnother(paidPath(narration)) },
    });
  return outcome;
}

/** Reads the whole text aloud. The server makes the user's own voice, whose answer may be lost. */
export const speakNarration = () =>
  runSpeaking('speak', 'text', async (job) => {
    const how = manner.get();
    const text = withoutGaps(textOf(job.clip));
    const request = speechOf(text, how);
    const key = isOwnVoice(how.voice) && noteOrdered(job, request, { wish: wishOf(text, how) }).key;
    // A stopped voice stays out of the clip. It is paid for, so it is still fetched, and the next press has it.
    if (key) job.onStop(() => orderedVoices()[key] && setOrderedVoice(key, { user: userKey(), request }));
    const told = await speakLine(text, how);
    if (key && !told.ok) void fetchOrdered(key);
    if (!told.ok) return told.isLate ? COMING : failure(told.failure);
    const trouble = await commit(job, () => [told.line], true);
    if (key) void forgetOnceSaved(key);
    if (!trouble) setFailed(job.clip, []);
    return trouble ?? { text: told.note ?? NARRATION_TEXTS.done };
  });

async function layArrived(voice: OrderedVoice, sound: Sound): Promise<void> {
  const { projectId, clipId } = voice;
  const isWanted = ({ design }: Clip) => !voice.isOutdated && design.narration?.path === voice.narration;
  const outcome = await lay(voice, sound, isWanted);
  const { told } = narrating.get();
  const place = placeOf(voice);
  if (outcome) {
    narrating.set({ told: { clipId, place, outcome } });
    if (editor.get().project.id === projectId)
      editor.say(outcome.text, { tone: outcome.failed ? 'fail' : undefined });
  }
  // It waits among the earlier voices, and the panel may still say that it hasn't come.
  else if (!voice.isOutdated && told?.clipId === clipId && told.place === place)
    narrating.set({ told: null });
}

const COMING: Outcome = { text: TEXTS.coming };

async function fetchOrdered(key: string): Promise<void> {
  await fetchLater(key, layArrived);
  const { told } = narrating.get();
  const isAwaited = Object.values(orderedVoices()).some(
    (each) => each && 'clipId' in each && each.clipId === told?.clipId && !each.isOutdated,
  );
  if (told?.outcome === COMING && !isAwaited)
    narrating.set({ told: { ...told, outcome: failure(TEXTS.lost) } });
}

/**
 * Fetches what this user ordered before the window was closed. The panel says so, since he would order another one with
 * other words.
 */
export function fetchOrderedVoices(): void {
  for (const [key, voice] of Object.entries(orderedVoices())) {
    if (voice && 'clipId' in voice && voice.user === userKey() && !voice.isOutdated)
      narrating.set({ told: { clipId: voice.clipId, place: placeOf(voice), outcome: COMING } });
    void fetchOrdered(key);
  }
}
