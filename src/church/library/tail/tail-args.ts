import { FILM_COLOURS, hasFilmColours, TAG_BT709 } from '#media/ffmpeg/picture-colours.ts';
import type { CardGraph } from '#render/encode/cards.ts';
import { decimalText } from '#shared/numbers.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import {
  FAST_START,
  PROGRESS,
  QUIET,
  requireFilled,
  SILENCE,
  STEREO_AAC,
  TAIL_X264,
} from '../encode-values.ts';
import { COPY_PROFILES, hasUsualRate, type Traits } from '../traits.ts';

const UNTAGGED = 'setparams=range=unknown:color_primaries=unknown:color_trc=unknown:colorspace=unknown';
/** Sound that begins later than the picture stays in sync. */
const SOUND = `aresample=48000:async=1:first_pts=0,aformat=sample_fmts=fltp,${IN_STEREO}`;

const evenSide = (side: number) => Math.max(2, Math.floor(side / 2) * 2);
const toMp4 = (out: string) => [...PROGRESS, '-f', 'mp4', out];

/** Returns size and frame rate for the card, and for a film that must be encoded again. */
export function pictureOf(traits: Traits) {
  const { fps, fpsText } = hasUsualRate(traits) ? traits.video : { fps: 30, fpsText: '30' };
  return { width: evenSide(traits.video.width), height: evenSide(traits.video.height), fps, fpsText };
}

/**
 * The card has the colours of a film, and labels them as its source does, because the labels are part of the header.
 */
export function tailEncodeArgs({ graph, out, traits }: { graph: CardGraph; out: string; traits: Traits }) {
  if (!graph.filterComplex) throw new RangeError('graph 가 비었음');
  requireFilled({ out });
  const { video, audio } = traits;
  const colours =
    !video.isTagged && hasFilmColours(video.colours) ? [FILM_COLOURS, UNTAGGED] : [FILM_COLOURS];
  return [
    ...[...QUIET, ...graph.inputs, '-filter_complex', `${graph.filterComplex};[v]${colours.join()}[tail]`],
    ...['-map', '[tail]', '-map', '1:a', '-t', decimalText(graph.duration)],
    ...[...TAIL_X264, '-profile:v', COPY_PROFILES[video.profile] ?? 'high', '-r', pictureOf(traits).fpsText],
    ...(video.timescale ? ['-video_track_timescale', String(video.timescale)] : []),
    ...['-c:a', 'aac', '-ar', String(audio?.sampleRate ?? 48000), '-ac', String(audio?.channels ?? 2)],
    ...toMp4(out),
  ];
}

export const concatCopyArgs = ({ list, out }: { list: string; out: string }) => [
  ...[...QUIET, '-f', 'concat', '-safe', '0', '-i', list, '-map', '0', '-c', 'copy'],
  ...[...FAST_START, ...toMp4(out)],
];

interface FullEncode {
  src: string;
  tail: string;
  out: string;
  traits: Traits;
  /** The filters that `asFilmColours` returns for the source. */
  toFilm: string;
}

export function fullEncodeArgs({ src, tail, out, traits, toFilm }: FullEncode): string[] {
  requireFilled({ src, tail, out });
  const { width, height, fpsText } = pictureOf(traits);
  const length = traits.durationSeconds.toFixed(3);
  const fitted = (colours: string) =>
    `scale=${width}:${height},${colours},setsar=1,fps=${fpsText},format=yuv420p`;
  const graph = [
    `[0:v:0]${fitted(toFilm)},trim=duration=${length},setpts=PTS-STARTPTS[v0]`,
    // Sound that ends early is extended with silence, so that the card's sound never starts too soon.
    `${traits.audio ? '[0:a:0]' : '[2:a]'}${SOUND},apad=whole_dur=${length},atrim=duration=${length},asetpts=PTS-STARTPTS[a0]`,
    `[1:v:0]${fitted(TAG_BT709)},setpts=PTS-STARTPTS[v1]`,
    `[1:a:0]${SOUND},asetpts=PTS-STARTPTS[a1]`,
    '[v0][a0][v1][a1]concat=n=2:v=1:a=1[v][a]',
  ];
  return [
    ...[
      ...QUIET,
      '-i',
      src,
      '-i',
      tail,
      ...(traits.audio ? [] : ['-f', 'lavfi', '-t', length, '-i', SILENCE]),
    ],
    ...['-filter_complex', graph.join(';'), '-map', '[v]', '-map', '[a]'],
    ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20', '-pix_fmt', 'yuv420p'],
    ...[...STEREO_AAC, ...FAST_START, ...toMp4(out)],
  ];
}
