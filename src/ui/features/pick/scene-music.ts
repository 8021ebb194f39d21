// Chooses music for each proposed scene. Cards and new clips both use this, so a clip gets the track shown on its card.
import { assignClipMusic, type ClipMusicChoice } from '#editing/music/music-choice.ts';
import { candidateCommands } from '#editing/proposals/candidate-cuts.ts';
import type { MusicTrack } from '#media/music/types.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Clip, Project, RecommendSession } from '#shared/project/project-types.ts';

/** Temporary clips for the candidates, each with its candidate's id. */
export function sceneClips(project: Project, { candidates }: Pick<RecommendSession, 'candidates'>): Clip[] {
  const context = {
    sourceDuration: project.source?.durationSeconds ?? 0,
    firstCutId: 'cut',
    newId: () => 'word',
  };
  const adds = candidates.flatMap((one) =>
    candidateCommands(one, { ...context, clipId: one.id }).slice(0, 1),
  );
  return adds.reduce(applyCommand, { ...project, clips: [] }).clips;
}

/** Music by candidate id. The user's own choices are assigned first, so that no other scene gets their track. */
export function sceneMusic(
  clips: readonly Clip[],
  tracks: readonly MusicTrack[],
  picks: Record<string, string> = {},
  options: { language?: string; skips?: Record<string, number> } = {},
): Map<string, ClipMusicChoice> {
  const inOrder = clips.toSorted((one, other) => Number(other.id in picks) - Number(one.id in picks));
  return assignClipMusic(inOrder, tracks, { ...options, chosen: picks });
}
