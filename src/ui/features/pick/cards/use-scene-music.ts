import { useEffect, useMemo, useRef } from 'react';
import type { Project, RecommendSession } from '#shared/project/project-types.ts';
import { stopListening, useListeningEnds } from '#ui/features/sound/listening.ts';
import { musicTaste, musicTracks } from '#ui/features/sound/music-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { changeSession } from '../pick.ts';
import { sceneClips, sceneMusic } from '../scene-music.ts';

/** Returns an empty list while new clips get no music. */
export function useSceneMusic(project: Project, { candidates, bgm }: RecommendSession) {
  const isOn = useStore(musicTaste, ({ auto }) => auto);
  const tracks = useStore(musicTracks, (all) => all);
  const skips = useRef(0);
  useListeningEnds();
  useEffect(() => (isOn ? musicTracks.ensure() : stopListening()), [isOn]);
  const language = project.transcript?.language;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the project changes with every pick, its talk doesn't
  const clips = useMemo(() => (isOn ? sceneClips(project, { candidates }) : []), [isOn, candidates]);
  const choices = useMemo(
    () => sceneMusic(clips, tracks, bgm?.picks, { language }),
    [clips, tracks, bgm, language],
  );

  /** The other cards keep their tracks. */
  const shownBeside = (id: string) =>
    Object.fromEntries(
      [...choices].flatMap(([other, { track }]) => (track && other !== id ? [[other, track.id]] : [])),
    );
  const pick = (id: string, trackId: string) => {
    stopListening();
    changeSession(project.id, (session) => {
      const picks = Object.entries({ ...shownBeside(id), [id]: trackId });
      const known = picks.filter(([one]) => session.candidates.some((candidate) => candidate.id === one));
      return { bgm: { auto: true, picks: Object.fromEntries(known) } };
    });
  };
  const next = (id: string) => {
    skips.current += 1;
    const others = tracks.filter((track) => track !== choices.get(id)?.track);
    const { track } =
      sceneMusic(clips, others, shownBeside(id), { language, skips: { [id]: skips.current } }).get(id) ?? {};
    if (track) pick(id, track.id);
  };
  return { choices, pick, next };
}
