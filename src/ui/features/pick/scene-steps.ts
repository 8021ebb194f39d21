import { musicCommand } from '#editing/music/music-choice.ts';
import { storedSession } from '#editing/proposals/asking/ask.ts';
import { hookCommands } from '#editing/proposals/opening-hook.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, newId, type Project, type RecommendSession } from '#shared/project/project-types.ts';
import { coverCommands, coverOfClip } from '#ui/features/elements/cover-subtitles.ts';
import { musicTaste, musicTracks } from '#ui/features/sound/music-store.ts';
import type { NewClipStep } from '#ui/places/steps.ts';
import { sceneClips, sceneMusic } from './scene-music.ts';

interface Scene {
  clip: Clip;
  candidateId: string;
}

function sceneStep(
  commandsOf: (
    scenes: Scene[],
    session: RecommendSession,
    project: Project,
  ) => EditCommand[] | Promise<EditCommand[]>,
): NewClipStep {
  return {
    commands({ project, clipIds }) {
      const session = storedSession(project);
      const scenes = Object.entries(session?.clipIds ?? {}).flatMap(([candidateId, clipId]) => {
        const clip = clipIds.includes(clipId) && project.clips.find(({ id }) => id === clipId);
        return clip ? { clip, candidateId } : [];
      });
      return session && scenes.length > 0 ? commandsOf(scenes, session, project) : [];
    },
  };
}

export const hookStep = sceneStep((scenes, { hook }, project) =>
  hook ? scenes.flatMap(({ clip }) => hookCommands(project, clip.id, hook.kind, newId)) : [],
);

export const sceneMusicStep = sceneStep(async (scenes, session, project) => {
  if (!musicTaste.get().auto) return [];
  const language = project.transcript?.language;
  const choices = sceneMusic(sceneClips(project, session), await musicTracks.reload(), session.bgm?.picks, {
    language,
  });
  return scenes.flatMap(({ clip, candidateId }) => {
    const track = choices.get(candidateId)?.track;
    return track ? musicCommand(clip, track.id) : [];
  });
});

export const coverStep = sceneStep((scenes, { cover }, project) =>
  scenes.flatMap(({ clip }) => {
    const layer = cover?.band && coverOfClip(project, clip, cover.band);
    return layer ? coverCommands(clip, layer, cover.band) : [];
  }),
);
