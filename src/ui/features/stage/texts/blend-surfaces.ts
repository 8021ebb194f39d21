// Shows blended effects. libass can't blend, so each blend mode has its own canvas between picture and texts. Canvases
// are expensive, so only modes in use now or soon have one.
import type { QxDesktop } from '#bridge/contract.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { BLEND_CHAINS, type BlendMode, blendedLayers } from '#shared/project/layers/blend-modes.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { StageBlendTrack, StageCaptions } from '#subtitles/stage/stage-captions.ts';
import type { AssSurface } from './ass-surface.ts';
import { makeTextSurface } from './text-surface.ts';

/** Approximate seconds that a new surface needs to start. */
const AHEAD_SECONDS = 2;

/** Unused surfaces are kept when the editor closes, like the one for texts. */
const spare: AssSurface[] = [];

function tracksAround(captions: StageCaptions | null, second: JoinedSeconds | null): StageBlendTrack[] {
  if (!captions?.blendTracks || second === null) return [];
  const byMode = blendedLayers(captions.layers ?? []);
  return captions.blendTracks.filter(({ mode }) =>
    byMode.get(mode)?.some(({ from, to }) => from - AHEAD_SECONDS <= second && second <= to),
  );
}

export function createBlendSurfaces(
  place: HTMLElement,
  stage: () => QxDesktop['shorts']['stage'] | undefined,
  onReady: () => void,
) {
  const held = new Map<BlendMode, AssSurface>();
  let isMaking = false;

  const makeOne = async () => {
    isMaking = true;
    const made = await makeTextSurface(stage());
    // When the fonts couldn't be loaded, this isn't repeated for every frame.
    if (!made) return;
    spare.push(made);
    isMaking = false;
    onReady();
  };

  /** Returns what has to end before all effects are drawn. */
  const drawAt = (captions: StageCaptions | null, second: JoinedSeconds | null, film?: Size) => {
    const drawn: Promise<void>[] = [];
    const tracks = tracksAround(captions, second);
    for (const [mode, surface] of held) {
      if (tracks.some((track) => track.mode === mode)) continue;
      held.delete(mode);
      surface.show(null);
      surface.canvas.style.visibility = 'hidden';
      spare.push(surface);
    }
    let below: HTMLElement | null = null;
    for (const { mode, assText } of tracks) {
      const surface = held.get(mode) ?? spare.pop();
      if (!surface) {
        if (!isMaking) void makeOne();
        continue;
      }
      const { canvas } = surface;
      if (!held.has(mode))
        Object.assign(canvas.style, { visibility: '', mixBlendMode: BLEND_CHAINS[mode].css });
      held.set(mode, surface);
      if (canvas.parentElement !== place || canvas.previousElementSibling !== below) {
        if (below) below.after(canvas);
        else place.prepend(canvas);
      }
      below = canvas;
      if (film) surface.film = film;
      surface.show(assText);
      drawn.push(surface.drawAt(second));
    }
    return drawn;
  };

  return { drawAt, end: () => void drawAt(null, null) };
}
