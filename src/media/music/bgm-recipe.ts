/** Turns a recording into a track of the catalogue. Built-in and downloaded tracks are processed in the same way. */
import { asRecord } from '#shared/record.ts';

export const BGM_MAX_SECONDS = 120;
const BGM_PREVIEW_SECONDS = 8;
export const BGM_LUFS = -18;

const FADE_OUT_SECONDS = 3;
const LOUDNORM = `loudnorm=I=${BGM_LUFS}:TP=-1.5:LRA=11`;
const MEASURES = ['input_i', 'input_tp', 'input_lra', 'input_thresh', 'target_offset'] as const;
/** These options make the output identical for the same source. */
const EXACT = ['-map_metadata', '-1', '-fflags', '+bitexact', '-flags:a', '+bitexact'];

/** The values as ffmpeg printed them. */
type LoudnessMeasure = Record<(typeof MEASURES)[number], string>;

const shapeFilter = (cut: number) =>
  `atrim=0:${cut.toFixed(2)},afade=t=in:d=0.02,afade=t=out:st=${(cut - FADE_OUT_SECONDS).toFixed(2)}:d=${FADE_OUT_SECONDS}`;

export const measureArgs = (source: string, cut: number): string[] => [
  ...['-v', 'info', '-i', source],
  ...['-af', `${shapeFilter(cut)},${LOUDNORM}:print_format=json`, '-f', 'null', '-'],
];

/** Uses the last match, because tags in the file or the folder's name may also contain braces. */
export function parseLoudnorm(stderr: string): LoudnessMeasure | null {
  const blocks = stderr.match(/\{[^{}]*"input_i"[^{}]*\}/g);
  try {
    const measure = asRecord(JSON.parse(blocks?.at(-1) ?? ''));
    const isWhole = MEASURES.every((key) => Number.isFinite(Number(measure?.[key] ?? Number.NaN)));
    return isWhole ? (measure as LoudnessMeasure) : null;
  } catch {
    return null;
  }
}

export function encodeArgs(source: string, cut: number, measure: LoudnessMeasure, target: string): string[] {
  const { input_i, input_tp, input_lra, input_thresh, target_offset } = measure;
  const measured = `measured_I=${input_i}:measured_TP=${input_tp}:measured_LRA=${input_lra}:measured_thresh=${input_thresh}`;
  return [
    // Without -vn, the Ogg file would include an MP3's cover as a video.
    ...['-v', 'error', '-y', '-i', source, '-vn'],
    ...[
      '-af',
      `${shapeFilter(cut)},${LOUDNORM}:${measured}:offset=${target_offset}:linear=true,aresample=48000`,
    ],
    ...['-c:a', 'libopus', '-b:a', '80k', '-ac', '2', ...EXACT, target],
  ];
}

/** Arguments for the short preview that ships for a track that must be downloaded. */
export function previewArgs(source: string, start: number, gainDb: number, target: string): string[] {
  const fades = `afade=t=in:d=0.3,afade=t=out:st=${BGM_PREVIEW_SECONDS - 1}:d=1`;
  return [
    ...['-v', 'error', '-y', '-ss', String(start), '-t', String(BGM_PREVIEW_SECONDS), '-i', source, '-vn'],
    ...['-af', `volume=${gainDb.toFixed(2)}dB,alimiter=limit=0.84:level=0,${fades},aresample=48000`],
    ...['-c:a', 'libopus', '-b:a', '24k', '-vbr', 'constrained', '-ac', '1', ...EXACT, target],
  ];
}
