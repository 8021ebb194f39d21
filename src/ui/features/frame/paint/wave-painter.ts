// Draws the sound wave on the stage. The export draws the real samples. The stage only knows the loudness of each
// frame, and shows a wave of that height in the same place.
import { assColorHex, getAssColor } from '#ass/ass-colour.ts';
import { audioWaveRect, BAR_COUNT, BAR_FILL, captionBand, videoRectFor } from '#audio/audio-wave.ts';
import { amplitudeOf } from '#audio/level-curve.ts';
import { levelsOf } from '#ui/features/stage/beside/source-levels.ts';
import { filmSize } from '#ui/features/stage/picture/stage-plan.ts';
import type { Painter } from '#ui/places/stage-parts.ts';

/** Typical ratio between the peaks of a voice and its root mean square. */
const VOICE_PEAK = 3;
/** Width of one column of the line, in pixels of the exported video. */
const COLUMN_PX = 3;

/** A value from 0 to 1 that looks like a voice: a tone with an overtone, with another phase in each frame. */
const swing = (along: number, frame: number) =>
  Math.abs(0.7 * Math.sin(along * 31 + frame * 2.4) + 0.3 * Math.sin(along * 83 + frame * 1.1));

export function createWavePainter(): Painter {
  return {
    paintCut(target, { payload, scene, sourceSeconds }) {
      const { audioWave: wave } = payload;
      const curve = wave && levelsOf(payload.videoPath);
      if (!wave || !curve || !scene.plan.video) return;
      const film = filmSize(payload);
      const band = captionBand(payload.captionPositionY, film.height, payload.captionScale);
      const { x, y, w, h } = audioWaveRect(videoRectFor(scene.plan.video), film, wave.style, band);
      const frame = Math.floor(sourceSeconds / curve.step);
      const peak = Math.min(1, VOICE_PEAK * amplitudeOf(curve.levels[frame] ?? 0));

      const isBars = wave.style === 'bars';
      const count = isBars ? BAR_COUNT : Math.floor(w / COLUMN_PX);
      const step = w / count;
      target.scale(target.canvas.width / film.width, target.canvas.height / film.height);
      target.fillStyle = assColorHex(getAssColor(wave.color ?? 'white'))!;
      target.beginPath();
      for (let column = 0; column < count; column += 1) {
        const height = h * Math.sqrt(peak * swing(column / count, frame));
        target.rect(x + column * step, y + (h - height) / 2, isBars ? step * BAR_FILL : step, height);
      }
      target.fill();
    },
  };
}
