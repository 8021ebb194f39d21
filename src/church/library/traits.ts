// Reads ffprobe's facts about a video, and decides whether a card can be joined to it without encoding.
import { isOneOf } from '#ai/create/field-rules.ts';
import { type PictureColours, pictureColours } from '#media/ffmpeg/picture-colours.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord, textOf } from '#shared/record.ts';
import type { Size } from '#shared/render/render-types.ts';

/** Maps ffprobe's names of H.264 profiles to those of x264. */
export const COPY_PROFILES: Readonly<Record<string, string>> = {
  High: 'high',
  Main: 'main',
  'Constrained Baseline': 'baseline',
};

export interface Traits {
  video: Size & {
    codec: string;
    profile: string;
    pixFmt: string;
    /** Frame rate as text, such as "30000/1001". */
    fpsText: string;
    /** Frame rate, or 0 when it can't be read. */
    fps: number;
    timescale: number | null;
    /** Checksum of the codec's header. ffprobe returns it only when asked. */
    extradataHash: string | null;
    colours: PictureColours;
    /** True when the file names its colours. Otherwise they are guessed. */
    isTagged: boolean;
  };
  audio: {
    codec: string;
    sampleRate: number | null;
    channels: number | null;
    extradataHash: string | null;
  } | null;
  layout: { count: number; videoIndex: number; videos: number; audios: number };
  durationSeconds: number;
}

function positiveOf(value: unknown): number | null {
  const number = finiteNumber(value) ?? 0;
  return number > 0 ? number : null;
}

function rateOf(text: string): number {
  const [, count = 0, per = 1] = /^\s*(\d+)(?:\/(\d+))?\s*$/.exec(text) ?? [];
  return Number(per) === 0 ? 0 : Number(count) / Number(per);
}

/** Returns null unless the file is a video with a size and a length. */
export function readTraits(probe: unknown): Traits | null {
  const { streams: listed, format } = asRecord(probe) ?? {};
  const streams = Array.isArray(listed) ? listed.map((stream) => asRecord(stream) ?? {}) : [];
  const videos = streams.filter((stream) => stream.codec_type === 'video');
  const audios = streams.filter((stream) => stream.codec_type === 'audio');
  const video = videos.find((stream) => !asRecord(stream.disposition)?.attached_pic);
  const [audio] = audios;
  const [width, height] = [video?.width, video?.height].map(positiveOf);
  const durationSeconds = positiveOf(finiteNumber(asRecord(format)?.duration) ?? video?.duration);
  if (!video || !width || !height || !durationSeconds) return null;

  const told = textOf(video.r_frame_rate);
  const fpsText = rateOf(told) > 0 ? told : textOf(video.avg_frame_rate).trim() || '0/0';
  return {
    video: {
      codec: textOf(video.codec_name),
      profile: textOf(video.profile),
      pixFmt: textOf(video.pix_fmt),
      width,
      height,
      fpsText,
      fps: rateOf(fpsText),
      timescale: positiveOf(/^\s*1\/(\d+)\s*$/.exec(textOf(video.time_base))?.[1]),
      extradataHash: textOf(video.extradata_hash) || null,
      colours: pictureColours(video),
      isTagged: !isOneOf([undefined, 'unknown'], video.color_space),
    },
    audio: audio
      ? {
          codec: textOf(audio.codec_name),
          sampleRate: positiveOf(audio.sample_rate),
          channels: positiveOf(audio.channels),
          extradataHash: textOf(audio.extradata_hash) || null,
        }
      : null,
    layout: {
      count: streams.length,
      videoIndex: streams.indexOf(video),
      videos: videos.length,
      audios: audios.length,
    },
    durationSeconds,
  };
}

export const hasUsualRate = ({ video }: Traits) => video.fps >= 1 && video.fps <= 60;

const COPY_TESTS: Record<string, (traits: Traits) => boolean> = {
  codec: ({ video }) => video.codec === 'h264' && Object.hasOwn(COPY_PROFILES, video.profile),
  pix: ({ video }) => video.pixFmt === 'yuv420p',
  audio: ({ audio }) => audio?.codec === 'aac',
  fps: hasUsualRate,
  size: ({ video }) => video.width % 2 === 0 && video.height % 2 === 0,
  // Joining without encoding matches the streams by their numbers.
  streams: ({ layout: { count, videos, audios, videoIndex } }) =>
    count === 2 && videos === 1 && audios === 1 && videoIndex === 0,
};

export function tailPlan(traits: Traits): { mode: 'copy' } | { mode: 'encode'; reason: string } {
  const [reason] = Object.entries(COPY_TESTS).find(([, passes]) => !passes(traits)) ?? [];
  return reason ? { mode: 'encode', reason } : { mode: 'copy' };
}

/** The joined file keeps only the first file's headers. They can differ even when all other facts are equal. */
export const sameHeaders = (source: Traits, tail: Traits | null) =>
  (['video', 'audio'] as const).every((stream) => {
    const hash = source[stream]?.extradataHash;
    return Boolean(hash) && hash === tail?.[stream]?.extradataHash;
  });
