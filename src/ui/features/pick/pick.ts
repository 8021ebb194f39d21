// From proposed scenes to clips: those that the user chose, or one of his own.

import { candidateCommands, candidateCuts, snapRangeToSpeech } from '#editing/proposals/candidate-cuts.ts';
import { isAlike } from '#editing/proposals/hook-lines.ts';
import { sampleSessionFromText } from '#editing/proposals/text-session.ts';
import { tidy } from '#editing/script/speech.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  newId,
  type Project,
  type RecommendCandidate,
  type RecommendSession,
  type Transcript,
} from '#shared/project/project-types.ts';
import { candidateRanges, isRecommendSession, transcriptKeyOf } from '#shared/project/recommendation.ts';
import { PICK } from './ko-pick.ts';

/** A first cut is long enough to say something and short enough to be looked through. */
const OWN_CUT_SECONDS = 30;

/** The proposals that the project keeps, as long as they fit its transcript; else scenes from the text itself. */
export function proposalsOf({ recommendations, transcript, source }: Project): RecommendSession | null {
  if (!transcript) return null;
  const isCurrent =
    isRecommendSession(recommendations) && recommendations.transcriptKey === transcriptKeyOf(transcript);
  return isCurrent ? recommendations : sampleSessionFromText(transcript, source?.durationSeconds ?? 0);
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
  return { commands: [...commands, { type: 'set-recommendations', session: extended }], clipIds };
}

/** A clip for those who cut by themselves: it begins with the first words. */
export function ownClipCommands({ source, transcript, clips }: Project): PickedClips {
  const duration = source?.durationSeconds ?? 0;
  const sentences = transcript?.sentences ?? [];
  const start = sentences[0]?.start ?? 0;
  const range = snapRangeToSpeech({ start, end: start + OWN_CUT_SECONDS }, sentences, duration);
  const clipId = newId();
  const segments = [{ id: newId(), sourceStart: range.start, sourceEnd: range.end }];
  const title = PICK.ownClip(clips.length + 1);
  return { commands: [{ type: 'add-clip', clipId, title, segments }], clipIds: [clipId] };
}
