import { shownSize } from '#geometry/shown-picture.ts';
import { type PictureColours, pictureColours } from '#media/ffmpeg/picture-colours.ts';
import { plainPictureFilters } from '#media/ffmpeg/plain-picture.ts';
import { asRecord } from '#shared/record.ts';
import type { Size } from '#shared/render/render-types.ts';
import { type PhotoTools, timeoutFor } from '../tools.ts';
import { Refused } from './item.ts';
import { takenAtOfCreation, takenAtThere } from './taken.ts';

/** Names the time zone of the place, too. Photos from abroad have the time of their place, so clips must have it as well. */
const APPLE_TIME = 'com.apple.quicktime.creationdate';
const VIDEO_FORMATS = /(^|,)(mov|mp4|matroska|webm)(,|$)/;
const ENTRIES = [
  'stream=codec_type,codec_name,width,height,pix_fmt,color_space,color_primaries,color_transfer,color_range,sample_aspect_ratio,field_order',
  'stream_tags=rotate,creation_time',
  'stream_side_data=rotation',
  'stream_disposition=attached_pic',
  'format=duration,format_name',
  `format_tags=creation_time,${APPLE_TIME}`,
].join(':');

/** The size is the one at which players show the clip. */
export interface ClipProbe extends Size {
  duration: number;
  hasAudio: boolean;
  codec: unknown;
  takenAt: string | null;
  colours: PictureColours;
  /** Filters that convert the clip to whole frames with square pixels. */
  plain: string[];
}

function videoProbeOf(json: string): ClipProbe {
  const answer = asRecord(JSON.parse(json));
  const format = asRecord(answer?.format);
  if (!format?.format_name) throw new Refused('unreadable');
  const streams = Array.isArray(answer?.streams)
    ? answer.streams.map((stream) => asRecord(stream) ?? {})
    : [];
  const video = streams.find(
    ({ codec_type, disposition }) => codec_type === 'video' && !asRecord(disposition)?.attached_pic,
  );
  if (!video || !VIDEO_FORMATS.test(String(format.format_name))) throw new Refused('kind');
  const [size, duration, tags] = [shownSize(video), Number(format.duration), asRecord(format.tags)];
  if (!size || !(duration > 0)) throw new Refused('unreadable');
  return {
    ...size,
    duration,
    hasAudio: streams.some(({ codec_type }) => codec_type === 'audio'),
    codec: video.codec_name,
    takenAt:
      takenAtThere(tags?.[APPLE_TIME]) ??
      takenAtOfCreation(tags?.creation_time ?? asRecord(video.tags)?.creation_time),
    colours: pictureColours(video),
    plain: plainPictureFilters(video),
  };
}

export async function probeClip(file: string, tools: PhotoTools, signal: AbortSignal): Promise<ClipProbe> {
  const args = ['-v', 'error', '-show_entries', ENTRIES, '-of', 'json', file];
  return videoProbeOf((await tools.ffprobe(args, { signal, timeoutMs: timeoutFor(0) })).stdout);
}
