/**
 * Adds sound effects. They belong to moments of the source: they move with trimming and speed, and disappear when their
 * moment is cut away. They are mixed over all other sound without being sped up or lowering it.
 */
import { isSfxSound, ownSfxFile } from '#media/sfx-catalog.ts';
import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { fixedText, positiveOr, roundTo } from '#shared/numbers.ts';
import { MAX_SFX } from '#shared/project/editor-limits.ts';
import type { SfxCue } from '#shared/project/project-types.ts';
import type { PlacedSfx, PlanSegment } from '#shared/render/render-types.ts';
import { MIX, MIX_TAIL_PAD_SECONDS } from './audio-graph.ts';
import { mixAll } from './mix-all.ts';

interface Cue extends Pick<SfxCue, 'sound' | 'at' | 'volume'> {
  /** The first piece in which the effect may be heard. */
  piece?: number;
}

type Piece = Pick<PlanSegment, 'startSeconds' | 'endSeconds' | 'durationSeconds' | 'rate'>;

/** Returns when a moment of the source is heard, or null when no piece plays it. */
export function sourceToBodySeconds(
  moment: SourceSeconds,
  pieces: readonly Piece[],
  speed = 1,
  firstPiece = 0,
): PlayedSeconds | null {
  let before = 0;
  for (const [place, { startSeconds, endSeconds, durationSeconds, rate }] of pieces.entries()) {
    if (place >= firstPiece && startSeconds <= moment && moment < endSeconds) {
      return (before + (moment - startSeconds) / positiveOr(rate, 1)) / positiveOr(speed, 1);
    }
    before += durationSeconds || Math.max(0, endSeconds - startSeconds);
  }
  return null;
}

/** When there are too many effects, the last ones in the list are dropped. */
export function placeSfxCues(
  cues: readonly Cue[],
  pieces: readonly Piece[],
  speed: number,
  bodySeconds: PlayedSeconds,
): PlacedSfx[] {
  return cues
    .filter(({ sound }) => isSfxSound(sound) || ownSfxFile(sound))
    .slice(0, MAX_SFX)
    .sort((one, other) => one.at - other.at)
    .flatMap(({ sound, at, volume = 1, piece }) => {
      const moment = sourceToBodySeconds(at, pieces, speed, piece);
      return moment === null ? [] : { sound, atSeconds: roundTo(moment, 3), volume };
    })
    .filter(({ atSeconds }) => !(atSeconds >= bodySeconds))
    .sort((one, other) => one.atSeconds - other.atSeconds);
}

export function buildSfxInputArgs(
  placed: readonly PlacedSfx[],
  resolvePath: (sound: string) => string,
): string[] {
  return placed.flatMap(({ sound }) => ['-i', resolvePath(sound)]);
}

/** Adds the effects to a sound filter that ends in `[a]`. Their inputs are numbered consecutively. */
export function mixSfxIntoChain(
  chain: string,
  placed: readonly PlacedSfx[],
  firstInputIndex: number,
  bodySeconds: PlayedSeconds,
): string {
  if (placed.length === 0 || !chain.endsWith('[a]')) return chain;
  const length = fixedText(Math.max(0.5, bodySeconds || 0), 2);
  const effects = placed.map(({ atSeconds, volume }, index) => {
    const delay = Math.max(0, Math.round(atSeconds * 1000));
    return (
      `[${firstInputIndex + index}:a]aformat=sample_rates=48000:channel_layouts=stereo,` +
      `volume=${fixedText(volume, 3)},adelay=${delay}|${delay},apad=whole_dur=${length}[sfx${index}]`
    );
  });
  const labels = placed.map((_cue, index) => `[sfx${index}]`).join('');
  return [
    chain.replace(/\[a\]$/, '[asfxmain]'),
    ...effects,
    `${labels}${placed.length === 1 ? 'anull' : mixAll(placed.length)}[sfxbus]`,
    `[asfxmain]apad=pad_dur=${MIX_TAIL_PAD_SECONDS}[asfxmainpad]`,
    `[asfxmainpad][sfxbus]${MIX}[a]`,
  ].join(';');
}
