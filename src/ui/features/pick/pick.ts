// Turns proposed scenes into clips, or makes an empty clip for the user.

import { aspectOfSource } from '#editing/longform/long-cut.ts';
import { storedSession, wholeRange } from '#editing/proposals/asking/ask.ts';
import {
  candidateCommands,
  candidateCuts,
  snapRangeToSpeech,
  sortCandidateRows,
} from '#editing/proposals/candidate-cuts.ts';
import { isAlike } from '#editing/proposals/hook-lines.ts';
import { isTextSession, sampleSessionFromText, spokenSpans } from '#editing/proposals/text-session.ts';
import { tidy } from '#editing/script/speech.ts';
import { spokenSentences } from '#editing/script/whole-sentences.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { candidateRanges } from '#shared/project/checks/recommendation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Template } from '#shared/project/looks/templates.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import {
  type CandidateView,
  newId,
  type Project,
  type RecommendCandidate,
  type RecommendSession,
  type Transcript,
} from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { clockSeconds, clockText } from '#shared/time-text.ts';
import { auth } from '#ui/account/auth-store.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { FlowApply } from '#ui/places/steps.ts';
import { PICK } from './ko-pick.ts';

/** Length of the first cut when the user cuts by hand. */
const OWN_CUT_SECONDS = 30;
/** Videos up to this length already are shorts and are used whole. */
const WHOLE_SECONDS = 60;

/** Returns the project's stored proposals if they fit its transcript, otherwise scenes found in the text. */
export function proposalsOf(project: Project): RecommendSession | null {
  const { transcript, source } = project;
  return (
    storedSession(project) ??
    (transcript
      ? sampleSessionFromText(transcript, source?.durationSeconds ?? 0, undefined, source?.name)
      : null)
  );
}

/** Proposals aren't edits, so undo doesn't remove them. */
export const saveSession = (session: RecommendSession) =>
  editor.amend({ type: 'set-recommendations', session });

/** Does nothing after the project was closed. */
export function changeSession(
  projectId: string,
  change: (session: RecommendSession) => Partial<RecommendSession>,
): void {
  const { project } = editor.get();
  const session = project.id === projectId && proposalsOf(project);
  if (session) saveSession({ ...session, ...change(session) });
}

/** Scenes found in the text have no score, so they are sorted by time. */
export const viewOf = (session: RecommendSession): CandidateView =>
  session.view ?? { picked: [], sort: isTextSession(session) ? 'time' : 'score', length: 'all' };

/** Limits in seconds: more than the first, up to the second. */
const LENGTH_FILTERS: Record<CandidateView['length'], [number, number]> = {
  all: [0, Number.POSITIVE_INFINITY],
  short: [0, 30],
  mid: [30, 60],
  long: [60, Number.POSITIVE_INFINITY],
};

export function shownCandidates(
  candidates: readonly RecommendCandidate[],
  { sort, length }: CandidateView,
): RecommendCandidate[] {
  const [over, upTo] = LENGTH_FILTERS[length];
  const rows = candidates.flatMap((candidate, index) => {
    const seconds = candidateRanges(candidate).reduce((sum, { start, end }) => sum + end - start, 0);
    return seconds > over && seconds <= upTo ? { candidate, index } : [];
  });
  return sortCandidateRows(rows, sort).map((row) => row.candidate);
}

/** The language that the session's new clips are translated into, if translation is possible. */
export function translationOf(
  { transcript }: Project,
  { translate = 'keep', translateTo }: RecommendSession,
): string | undefined {
  const applies = translate !== 'keep' && translateTo !== transcript?.language && auth.get().state?.signedIn;
  return applies ? translateTo : undefined;
}

export function flowOfSession(
  project: Project,
  session: RecommendSession,
  { commands }: PickedClips,
): FlowApply {
  const language = translationOf(project, session);
  const talk = session.talk === true;
  if (!language) return { talk };
  const alone = commands.flatMap((command): EditCommand[] =>
    command.type === 'add-clip'
      ? [{ type: 'set-design', clipId: command.clipId, design: { captionBilingual: 'only' } }]
      : [],
  );
  return { talk, translate: { language }, after: session.translate === 'only' ? alone : [] };
}

/** The clip made from a candidate, if the project still has it. */
export function clipOfCandidate({ clips }: Project, session: RecommendSession, id: string): string | null {
  const clipId = session.clipIds[id];
  return clips.some((clip) => clip.id === clipId) ? (clipId ?? null) : null;
}

/** The cuts of a clip made from the scene. They begin and end with its speech. */
export const cutsOfScene = (
  candidate: RecommendCandidate,
  { source, transcript }: Pick<Project, 'source' | 'transcript'>,
) => candidateCuts(candidate, source?.durationSeconds ?? 0, transcript && spokenSpans(candidate, transcript));

const MAX_FIRST_CHARS = 320;

/** The first sentences of a scene, one per line, without the one that its title repeats. */
export function firstWords({ sentences, words }: Transcript, candidate: RecommendCandidate): string {
  const [range] = candidateRanges(candidate);
  const lines = sentences.filter(({ start, end }) => range && start < range.end && end > range.start);
  const said = spokenSentences(lines, words)
    // A scene can begin in the middle of a line.
    .filter(({ start, end }) => range && start + end > 2 * range.start && start + end < 2 * range.end)
    .map(({ text }) => tidy(text).replace(/\.$/, ''))
    .filter(Boolean);
  const news = said.slice(said.length > 1 && isAlike(said[0]!, candidate.title) ? 1 : 0);
  return news.join('\n').slice(0, MAX_FIRST_CHARS);
}

export interface PickedClips {
  commands: EditCommand[];
  clipIds: string[];
  note?: string;
}

/** All commands belong to one undo step. */
export function pickedCommands(
  project: Project,
  session: RecommendSession,
  picked: ReadonlySet<string>,
): PickedClips {
  const made: Record<string, string> = {};
  const clipIds: string[] = [];
  const commands: EditCommand[] = [];
  for (const candidate of session.candidates.filter(({ id }) => picked.has(id))) {
    const known = clipOfCandidate(project, session, candidate.id);
    if (known) {
      clipIds.push(known);
      made[candidate.id] = known;
      continue;
    }
    const clipId = newId();
    const own = candidateCommands(candidate, {
      sourceDuration: project.source?.durationSeconds ?? 0,
      sentences: project.transcript?.sentences,
      spans: project.transcript && spokenSpans(candidate, project.transcript),
      clipId,
      firstCutId: newId(),
      newId,
    });
    if (own.length === 0) continue;
    commands.push(...own);
    clipIds.push(clipId);
    made[candidate.id] = clipId;
  }
  if (commands.length === 0) return { commands, clipIds };
  return { commands: [...commands, { type: 'set-scene-clips', session, clipIds: made }], clipIds };
}

/**
 * Returns the export data of the clip that a scene has become or would become. New clips wear `look`, the one kept for
 * them.
 */
export function payloadOfScene(
  project: Project,
  session: RecommendSession,
  id: string,
  look: Template | null,
): RenderPayload | null {
  const { commands, clipIds } = pickedCommands(project, session, new Set([id]));
  const [clipId] = clipIds;
  if (!clipId) return null;
  if (look && commands.length > 0) commands.push({ type: 'apply-template', clipId, template: look });
  return buildPayload(commands.reduce(applyCommand, project), clipId);
}

/** Makes a clip for cutting by hand. It begins with the first words. */
export function ownClipCommands({ name, source, transcript, clips }: Project): PickedClips {
  const duration = source?.durationSeconds ?? 0;
  const sentences = transcript?.sentences ?? [];
  const start = sentences[0]?.start ?? 0;
  const end = duration <= WHOLE_SECONDS ? duration : start + OWN_CUT_SECONDS;
  const range = snapRangeToSpeech({ start, end }, sentences, duration);
  const clipId = newId();
  const segments = [{ id: newId(), sourceStart: range.start, sourceEnd: range.end }];
  const title = PICK.ownClip(clips.length + 1, name);
  const isPart = end < duration;
  const note = isPart ? PICK.ownPart(clockText(duration), clockSeconds(range.end - range.start)) : undefined;
  return { commands: [{ type: 'add-clip', clipId, title, segments }], clipIds: [clipId], note };
}

/** Makes a clip of the whole video, in the video's own format. */
export function wholeClipCommands(project: Project): PickedClips {
  const { from, to } = wholeRange(project);
  const clipId = newId();
  const commands: EditCommand[] = [
    {
      type: 'add-clip',
      clipId,
      title: project.name,
      segments: [{ id: newId(), sourceStart: from, sourceEnd: to }],
    },
    { type: 'set-design', clipId, design: { aspect: aspectOfSource(project) } },
  ];
  return { commands, clipIds: [clipId] };
}
