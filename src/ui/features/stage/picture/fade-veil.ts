import type { SourceSeconds } from '#shared/clocks.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import type { Playhead } from '#ui/editor/playing/playhead.ts';
import { filmSecond, type StageFades, veilAt } from './stage-plan.ts';

/** Fades the picture from and to a plain colour, by an element that covers it. */
export function createFadeVeil(veil: HTMLElement, head: Playhead) {
  let fades: StageFades = { in: null, out: null };
  let covered = 0;

  /** At rest, the clip's first and last pictures are shown instead of the plain colour from or to which they fade. */
  const restsAtEdge = () => {
    const { seconds, length, playing, card } = head.get();
    return !playing && !card && (seconds === 0 || seconds >= length);
  };

  return {
    show(next: StageFades) {
      fades = next;
    },
    drawAt(map: StageTimeMap | null, index: number, time: SourceSeconds) {
      const span = map?.spans[index];
      if (!map || !span) return;
      const seconds = filmSecond(span, time) / map.playbackSpeed;
      const gone = restsAtEdge() ? 0 : veilAt(fades, seconds);
      if (gone === covered) return;
      covered = gone;
      veil.style.opacity = String(gone);
      veil.style.background = fades.in && seconds < fades.in.seconds ? fades.in.color : 'black';
    },
  };
}
