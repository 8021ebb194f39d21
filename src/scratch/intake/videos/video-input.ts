/** Passes untrusted videos to ffprobe and ffmpeg so that only real video containers are read. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { shownSize } from '#geometry/shown-picture.ts';
import { rm } from '#kit/patient-files.ts';
import { type PictureColours, pictureColours, toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import { sourceFileStats } from '#media/source-path.ts';
import { looseNumber } from '#shared/numbers.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { Size } from '#shared/render/render-types.ts';
import { listHead, readHead } from '../../run/materials/material-gate.ts';

/** None of these formats can refer to other files. */
const CONTAINERS = 'mov,matroska,avi,mpegts,mpeg,asf,flv,ogg';
const PROBED = [
  'stream=codec_type,codec_name,width,height,sample_aspect_ratio,pix_fmt,color_space,color_primaries,color_transfer,color_range',
  'stream_side_data=rotation',
  'stream_tags=rotate',
  'format=duration',
].join(':');

/** Returns the program's standard output. Rejects when the program fails. */
export type RunMedia = (
  program: 'ffmpeg' | 'ffprobe',
  args: string[],
  options: { signal?: AbortSignal },
) => Promise<Buffer>;

/** Includes the size at which the video is shown. */
export interface VideoFacts extends Size {
  duration: number;
  audio: boolean;
  colours: PictureColours;
}

export const videoInput = (filePath: string) => [
  ...['-format_whitelist', CONTAINERS, '-protocol_whitelist', 'file', '-i', filePath],
];

const probeArgs = (filePath: string) => [
  ...['-v', 'error', '-show_entries', PROBED, '-of', 'json'],
  ...videoInput(filePath),
];

const recordsOf = (list: unknown) => listOf(list).map((each) => asRecord(each) ?? {});

function parseProbe(output: Buffer): VideoFacts | null {
  const probe = asRecord(JSON.parse(output.toString()));
  const streams = recordsOf(probe?.streams);
  const video = streams.find((stream) => stream.codec_type === 'video' && shownSize(stream));
  const size = shownSize(video);
  const duration = looseNumber(asRecord(probe?.format)?.duration);
  if (!size || !(duration > 0)) return null;
  return {
    ...size,
    duration,
    audio: streams.some(({ codec_type }) => codec_type === 'audio'),
    colours: pictureColours(video),
  };
}

/** Returns null when the file is no video. Playlists are never passed to a program. */
export async function probeVideo(
  filePath: string,
  run: RunMedia,
  signal?: AbortSignal,
): Promise<VideoFacts | null> {
  const head = (await sourceFileStats(filePath)) && (await readHead(filePath).catch(() => null));
  if (!head || listHead(head)) return null;
  return run('ffprobe', probeArgs(filePath), { signal })
    .then(parseProbe)
    .catch(() => null);
}

/**
 * Calls `work` with the filters that scale a video and convert its colours. HDR videos need a temporary file in `dir`
 * during that time.
 */
export async function withPictureFilters<Result>(
  { colours, scale, dir }: { colours: PictureColours; scale: string; dir: string },
  work: (filters: string) => Promise<Result>,
): Promise<Result> {
  // ffmpeg recognises the format of the colour table by its extension.
  const cubePath = join(dir, `.own-${randomUUID()}.cube`);
  try {
    const colourFilter = await toDrawingColours(Promise.resolve(colours), cubePath);
    return await work([scale, colourFilter].filter(Boolean).join(','));
  } finally {
    await rm(cubePath, { force: true }).catch(() => {});
  }
}
