// From proposed scenes to clips: those that the user chose, or one of his own.

import { aspectOfSource } from '#editing/longform/long-cut.ts';
import { storedSession, wholeRange } from '#editing/proposals/asking/ask.ts';
import {
  candidateCommands,
  candidateCuts,
  snapRangeToSpeech,
  sortCandidateRows,
} from '#editing/proposals/candidate-cuts.ts';
import { isAlike } from '#editing/proposals/hook-lines.ts';
import { isTextSession, sampleSessionFromText } from '#editing/proposals/text-session.ts';
import { tidy } from '#editing/script/speech.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  type CandidateView,
  newId,
  type Project,
  type RecommendCandidate,
  type RecommendSession,
  type Transcript,
} from '#shared/project/project-types.ts';
import { candidateRanges } from '#shared/project/recommendation.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { auth } from '#ui/features/sign-in/auth-store.ts';
import type { FlowApply } from '#ui/places/steps.ts';
import { PICK } from './ko-pick.ts';

/** A first cut is long enough to say something and short enough to be looked through. */
const OWN_CUT_SECONDS = 30;
/** A video that is no longer is a short already, and stays whole. */
const WHOLE_SECONDS = 60;

/** The proposals that the project keeps, as long as they fit its transcript; else scenes from the text itself. */
export function proposalsOf(project: Project): RecommendSession | null {
  const { transcript, source } = project;
  return (
    storedSession(project) ??
    (transcript ? sampleSessionFromText(transcript, source?.durationSeconds ?? 0) : null)
  );
}

/** Proposals are no edit: going back in the history doesn't take them away. */
export const saveSession = (session: RecommendSession) =>
  editor.note({ type: 'set-recommendations', session });

/** Does nothing once the project was left. */
export function changeSession(
  projectId: string,
  change: (session: RecommendSession) => Partial<RecommendSession>,
): void {
  const { project } = editor.get();
  const session = project.id === projectId && proposalsOf(project);
  if (session) saveSession({ ...session, ...change(session) });
}

/** Scenes of the text have no score, and follow the talk. */
export const viewOf = (session: RecommendSession): CandidateView =>
  session.view ?? { picked: [], sort: isTextSession(session) ? 'time' : 'score', length: 'all' };

/** In seconds: longer than the first, up to the second. */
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

/** The language into which the session's new clips are translated, when they can be. */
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

/** The clip that was made of a candidate, while the project still has it. */
export function clipOfCandidate({ clips }: Project, session: RecommendSession, id: string): string | null {
  const clipId = session.clipIds[id];
  return clips.some((clip) => clip.id === clipId) ? (clipId ?? null) : null;
}

/** The cuts that a clip of the scene will have: they begin and end with its speech. */
export const cutsOfScene = (
  candidate: RecommendCandidate,
  { source, transcript }: Pick<Project, 'source' | 'transcript'>,
) => candidateCuts(candidate, source?.durationSeconds ?? 0, transcript?.sentences);

const MAX_FIRST_CHARS = 320;

/** What is said first in a scene, without the sentence that its title repeats: a line for each sentence. */
export function firstWords({ sentences }: Transcript, candidate: RecommendCandidate): string {
  const [range] = candidateRanges(candidate);
  const said = sentences
    .filter(({ start, end }) => range && start < range.end && end > range.start)
    .map(({ text }) => tidy(text).replace(/\.$/, ''))
    .filter(Boolean);
  const news = said.slice(said.length > 1 && isAlike(said[0]!, candidate.title) ? 1 : 0);
  return news.join('\n').slice(0, MAX_FIRST_CHARS);
}

export interface PickedClips {
  commands: EditCommand[];
  /** Of all candidates that were chosen, in their order; those made earlier included. */
  clipIds: string[];
  /** What the user should know of them. */
  note?: string;
}

/** To be applied as one step. */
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
      continue;
    }
    const clipId = newId();
    const own = candidateCommands(candidate, {
      sourceDuration: project.source?.durationSeconds ?? 0,
      sentences: project.transcript?.sentences,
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
  const extended = { ...session, clipIds: { ...session.clipIds, ...made } };
  if (session.view)
    extended.view = { ...session.view, picked: session.view.picked.filter((id) => !picked.has(id)) };
  return { commands: [...commands, { type: 'set-recommendations', session: extended }], clipIds };
}

/** A clip for those who cut by themselves: it begins with the first words. */
export function ownClipCommands({ source, transcript, clips }: Project): PickedClips {
  const duration = source?.durationSeconds ?? 0;
  const sentences = transcript?.sentences ?? [];
  const start = sentences[0]?.start ?? 0;
  const end = duration <= WHOLE_SECONDS ? duration : start + OWN_CUT_SECONDS;
  const range = snapRangeToSpeech({ start, end }, sentences, duration);
  const clipId = newId();
  const segments = [{ id: newId(), sourceStart: range.start, sourceEnd: range.end }];
  const title = PICK.ownClip(clips.length + 1);
  const note = end < duration ? PICK.ownPart(Math.round(range.end - range.start)) : undefined;
  return { commands: [{ type: 'add-clip', clipId, title, segments }], clipIds: [clipId], note };
}

/** All of the video in one cut, in its own form. */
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
