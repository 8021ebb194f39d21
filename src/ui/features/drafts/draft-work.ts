/*
 * Turns one taken video into a saved project without anybody at the screen. `makeDraft` passes the
 * project through download, transcription, clip making and saving, and the first step that returns
 * a reason instead of a project ends the draft. Calls that lose the connection are repeated within
 * their step, so the results of earlier steps are kept. Nothing is stored as a project before the
 * last step.
 */
import type { RecommendBody } from '#ai/recommend/requests.ts';
import type { QxDesktop } from '#bridge/contract.ts';
import {
  AUTO_CLIPS,
  AUTO_MAX_SECONDS,
  AUTO_MIN_SECONDS,
  type DraftReason,
} from '#channel/drafts/draft-rules.ts';
import type { TakenItem } from '#channel/drafts/requests.ts';
import { askCandidates } from '#editing/proposals/asking/ask.ts';
import { projectFromSource } from '#editing/proposals/new-project.ts';
import { type DictionaryPair, dictionaryPrompt, readDictionary } from '#editing/script/dictionary-prompt.ts';
import { splitLongSentences } from '#editing/script/transcript-tools.ts';
import { watchLink } from '#projects/youtube-link.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { newId, type Project, type RecommendSession } from '#shared/project/project-types.ts';
import { withNewClips } from '#ui/editor/films/clip-steps.ts';
import { duringWork } from '#ui/editor/project/activity.ts';
import { askOf, offeredGenre } from '#ui/features/pick/flow/ask-choices.ts';
import { noteAsked } from '#ui/features/pick/flow/auto-ask.ts';
import { pickedCommands, shownCandidates, viewOf } from '#ui/features/pick/pick.ts';
import type { WorkResult } from './draft-runner.ts';

/**
 * What stays the same for all steps. The project isn't part of it, because each step hands on a
 * changed one.
 */
interface Draft extends TakenItem {
  bridge: Pick<QxDesktop, 'shorts' | 'project' | 'transcribe'>;
  projectId: string;
  entries: DictionaryPair[];
}

/** A step returns the changed project, or the reason why the draft ends. */
type Stepped = Promise<Project | DraftReason>;

/** Refusals that aren't caused by the step itself. */
const REFUSALS: Record<string, DraftReason> = {
  cancelled: 'stopped',
  'signed-out': 'login',
  auth: 'login',
  terms: 'consent',
  age: 'consent',
};
/**
 * A reason that isn't listed, or is missing, becomes the step's own: `auth` gives `login` in every
 * step, but an unknown one gives `transcribe` in one step and `recommend` in another.
 */
const reasonOf = ({ reason }: { reason?: string }, own: DraftReason) => REFUSALS[reason ?? ''] ?? own;

/**
 * With 120 tries there are 119 pauses, which is 59.5 minutes plus the time that the calls take.
 */
const PAUSE_MS = 30_000;
/** Lasts for an hour. */
const MOST_TRIES = 120;

/** Nobody is there to press again, so what failed for want of a connection or of room on the disk is repeated. */
async function patiently<Answer>(
  attempt: () => Promise<Answer>,
  isFinal: (answer: Answer) => boolean,
): Promise<Answer> {
  // The first attempt counts as try 1. When the tries run out, the last answer is returned
  // although it isn't final, so callers must still check it. An attempt that rejects isn't
  // repeated: the rejection goes to the caller.
  let answer = await attempt();
  for (let tries = 1; !isFinal(answer) && tries < MOST_TRIES; tries += 1) {
    await new Promise((done) => setTimeout(done, PAUSE_MS));
    answer = await attempt();
  }
  return answer;
}

/** Whether the same call can succeed once the network is back. What was paid for by then isn't paid for again. */
const isCutOff = (answer: object) =>
  ('code' in answer && answer.code === 'network') || ('reason' in answer && answer.reason === 'network');
/**
 * Any answer other than a lost connection is final, including a refusal.
 */
const onceOnline = <Answer extends object>(attempt: () => Promise<Answer>) =>
  patiently(attempt, (answer) => !isCutOff(answer));

/** The user's last video says nothing about a channel's next one. */
const LANGUAGE = 'auto';

/**
 * Both limits are included.
 */
const fitsLength = (seconds: number) => seconds >= AUTO_MIN_SECONDS && seconds <= AUTO_MAX_SECONDS;

/**
 * Checks the length twice. The look ahead saves a download that would be refused, but it may fail
 * or know no duration, so the file itself decides afterwards.
 */
async function download({ bridge, ticket, videoId, title, projectId, entries }: Draft): Stepped {
  const url = watchLink(videoId);
  const peek = await bridge.shorts.peekYouTube({ url });
  if (!peek.ok && peek.code === 'live') return 'live';
  if (peek.ok && !peek.cached && peek.durationSeconds && !fitsLength(peek.durationSeconds)) return 'length';

  const prompt = dictionaryPrompt(entries);
  const { autoDraft } = bridge.shorts;
  const answer = await onceOnline(() =>
    autoDraft.download({ ticket, url, language: LANGUAGE, prompt, title }),
  );
  // A connection that stays lost through all tries ends here too, as `download`.
  if (!('file' in answer))
    return answer.reason === 'cancelled' ? 'stopped' : answer.code === 'live' ? 'live' : 'download';
  const { file } = answer;
  // A file without a known duration counts as 0 seconds.
  if (!fitsLength(file.mediaInfo?.durationSeconds ?? 0)) return 'length';
  const known = await bridge.project.fingerprint({ path: file.path });
  // A file that gets no fingerprint still becomes a project, with an empty one.
  const fingerprint = 'fingerprint' in known ? known.fingerprint : '';
  return projectFromSource(file, fingerprint, projectId, new Date().toISOString());
}

/**
 * Returns the project with its transcript. A transcript without sentences ends the draft, because
 * there would be nothing to choose scenes from.
 */
async function transcribe({ bridge, ticket, entries }: Draft, project: Project): Stepped {
  const { path: videoPath, durationSeconds } = project.source!;
  const hear = () =>
    bridge.shorts.autoDraft.transcribe({
      ticket,
      videoPath,
      projectId: project.id,
      title: project.name,
      prompt: dictionaryPrompt(entries),
      entries,
      language: LANGUAGE,
      durationSeconds,
    });
  // A missing speech model is downloaded once and the same request is sent again. If the model is
  // still missing after that, or its download fails, the draft ends with `transcribe`.
  let answer = await onceOnline(hear);
  const lacksModel = !answer.ok && answer.reason === 'model-not-ready';
  if (lacksModel && (await bridge.transcribe.downloadModel()).ok) answer = await onceOnline(hear);
  if (!answer.ok) return reasonOf(answer, 'transcribe');
  const transcript = splitLongSentences(answer.transcript);
  const heard = applyCommand(project, { type: 'set-transcript', transcript, entries });
  return heard.transcript?.sentences.length ? heard : 'transcribe';
}

/** Returns the best scenes in order. A scene that gives no cut is replaced by the next. */
function bestScenes(project: Project, session: RecommendSession): Set<string> {
  // Each candidate is tried alone, in the order shown, and kept if it gives at least one clip. The
  // limit comes after this filter: with a limit of 3 and a second candidate that gives no clip,
  // the first, third and fourth are taken.
  const usable = shownCandidates(session.candidates, viewOf(session))
    .map(({ id }) => id)
    .filter((id) => pickedCommands(project, session, new Set([id])).clipIds.length > 0);
  return new Set(usable.slice(0, AUTO_CLIPS));
}

/** Uses the genre and length that the user chose last. */
async function makeClips({ bridge, ticket }: Draft, project: Project): Stepped {
  // The project has no session yet, hence `null`. Only the first of the chosen lengths is asked
  // for.
  const last = askOf(project, null);
  const ask = { ...last, genre: await offeredGenre(last.genre), lengths: last.lengths.slice(0, 1) };
  const { recommend } = bridge.shorts.autoDraft;
  noteAsked(project.source?.fingerprint);
  // The ticket is added to each body here. The retry is inside this function, so a repeated call
  // sends the same body and `askCandidates` doesn't notice the pause.
  const call = (body: RecommendBody) => onceOnline(() => recommend({ ...body, ticket }));
  const answer = await askCandidates(call, project, ask, newId);
  if (!answer.ok) return reasonOf(answer, 'recommend');
  const { session } = answer.arrival;
  // The set can be empty when no scene is usable. Then there are no clip ids, and the draft ends
  // instead of saving a project without clips.
  const { commands, clipIds } = pickedCommands(project, session, bestScenes(project, session));
  return clipIds.length > 0 ? (await withNewClips(project, commands)).project : 'recommend';
}

/**
 * Tells two failures apart: a call that rejects gives `null` and is repeated, while an answer that
 * isn't `ok` is final and ends the draft with `save`.
 */
async function save({ bridge }: Draft, project: Project): Stepped {
  const create = () =>
    bridge.project.create({ id: project.id, name: project.name, project }).catch(() => null);
  // Only a disk that refuses rejects the call. The project contains paid proposals.
  const createLater = () => patiently(create, Boolean);
  // The first attempt is made without marking any activity. Only when it rejects does the
  // `unsaved` activity begin, and it covers the whole wait.
  const answer = (await create()) ?? (await duringWork('unsaved', createLater));
  return answer?.ok ? project : 'save';
}

/**
 * Doesn't catch what a step throws. `runAutoDraftOnce` turns a rejection into `failed`.
 */
export async function makeDraft(
  bridge: Draft['bridge'],
  item: TakenItem,
  projectId: string,
): Promise<WorkResult> {
  // The dictionary only helps the transcription, so a list that can't be read doesn't stop the
  // draft.
  const entries = [...readDictionary(await bridge.shorts.dictionary.list().catch(() => null))];
  const draft = { ...item, bridge, projectId, entries };
  // A string is a reason and an object is a project. After the first reason the remaining steps
  // are skipped.
  let made = await download(draft);
  for (const step of [transcribe, makeClips, save])
    if (typeof made !== 'string') made = await step(draft, made);
  return typeof made === 'string' ? { ok: false, reason: made } : { ok: true, clips: made.clips.length };
}
