/** Builds the ffmpeg arguments for each tool, and names its output file. */
import { basename } from 'node:path';
import type { FileMarks } from '#media/ffmpeg/media-probe.ts';
import { clamp, finiteNumber, fixedText, looseNumber, positiveOr, roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import {
  AUDIO_FORMATS,
  COMPRESS_LEVELS,
  CONVERT_FORMATS,
  CROP_ASPECTS,
  GIF_MAX_SECONDS,
  type Tool,
  type ToolOptions,
  TRIM_MIN_SECONDS,
} from '#shared/video-tools.ts';
import { CROP_RATIOS } from './crop-window.ts';

const SUFFIX: Record<Tool, string> = {
  compress: '압축',
  convert: '변환',
  trim: '자름',
  crop: '크롭',
  audio: '소리',
};
const LEVELS = {
  small: { longSide: 1280, crf: 28, soundRate: '96k' },
  medium: { longSide: 1920, crf: 24, soundRate: '128k' },
};
const AUDIO_CODECS = {
  mp3: ['-c:a', 'libmp3lame', '-b:a', '192k'],
  m4a: ['-c:a', 'aac', '-b:a', '192k'],
  wav: ['-c:a', 'pcm_s16le'],
};
const GIF_SIZE = 'fps=12,scale=480:-2:flags=lanczos';
const GIF_PALETTE =
  'split[a][b];[a]palettegen=stats_mode=diff[p];[b][p]paletteuse=dither=bayer:bayer_scale=4';
const HEAD = ['-y', '-hide_banner', '-nostats', '-progress', 'pipe:1'];
const FAST_START = ['-movflags', '+faststart'];

type Cleaner<Name extends Tool> = (
  asked: Record<string, unknown>,
  length: number,
) => ToolOptions[Name] | null;

const CLEANERS: { [Name in Tool]: Cleaner<Name> } = {
  compress: ({ level }) => ({ level: COMPRESS_LEVELS.find((each) => each === level) ?? 'medium' }),
  convert(asked) {
    const format = CONVERT_FORMATS.find((each) => each === asked.format);
    return format ? { format } : null;
  },
  trim(asked, length) {
    const [start, end] = [looseNumber(asked.start), looseNumber(asked.end)];
    // Rounded, because 0.3 - 0.2 is slightly less than 0.1 in floating-point numbers.
    const isLongEnough = Number.isFinite(end) && roundTo(end - start, 6) >= TRIM_MIN_SECONDS;
    const last = positiveOr(length, Number.POSITIVE_INFINITY);
    if (!isLongEnough || start < 0 || start >= last) return null;
    return { start: roundTo(start, 3), end: roundTo(Math.min(end, last), 3) };
  },
  crop(asked) {
    const aspect = CROP_ASPECTS.find((each) => each === asked.aspect);
    const place = finiteNumber(asked.place);
    return aspect ? { aspect, ...(place !== null && { place: clamp(place, 0, 1) }) } : null;
  },
  audio: ({ format }) => ({ format: AUDIO_FORMATS.find((each) => each === format) ?? 'mp3' }),
};

/** Returns null for an invalid request. `durationSeconds` is 0 when unknown. */
export function normalizeToolOptions<Name extends Tool>(
  tool: Name,
  options: unknown,
  { durationSeconds }: { durationSeconds: number },
): ToolOptions[Name] | null {
  return CLEANERS[tool](asRecord(options) ?? {}, durationSeconds);
}

export const outputExtension = (options: ToolOptions[Tool]) => ('format' in options ? options.format : 'mp4');

export const stemOf = (path: string) => basename(path).replace(/\.[^.]*$/, '');

export const defaultOutputName = (tool: Tool, inputPath: string, options: ToolOptions[Tool]) =>
  `${stemOf(inputPath) || '영상'}-${SUFFIX[tool]}.${outputExtension(options)}`;

interface ToolSource {
  input: string;
  durationSeconds: number;
  hasAudio: boolean;
  hasOddSide: boolean;
  pixelAspect: number;
  /** The filters that convert the colours. Without them HDR turns grey, and untold colours are guessed anew. */
  colours: string;
}

interface ToolCommand {
  args: string[];
  /** Seconds that will be encoded, or 0 when unknown. */
  durationSeconds: number;
}

/**
 * yuv420p requires even sizes. The small addition corrects rounding errors, and the quotes keep a comma from ending the
 * filter.
 */
const even = (size: string) => `'trunc((${size})/2+0.001)*2'`;
const evenSides = ({ hasOddSide }: ToolSource) => (hasOddSide ? `crop=w=${even('iw')}:h=${even('ih')}` : '');

function picture({ colours }: ToolSource, filter: string): string[] {
  const filters = [filter, colours].filter(Boolean);
  return filters.length ? ['-vf', filters.join()] : [];
}

const codecs = ({ hasAudio }: ToolSource, { crf = 20, preset = 'veryfast', soundRate = '160k' } = {}) => [
  ...['-c:v', 'libx264', '-preset', preset, '-crf', String(crf), '-pix_fmt', 'yuv420p'],
  ...(hasAudio ? ['-c:a', 'aac', '-b:a', soundRate] : ['-an']),
];

/** By default ffmpeg takes the sound track with the most channels, which for some phones is one that it can't read. */
const FIRST_STREAMS = ['-map', '0:V:0?', '-map', '0:a:0?'];

const whole = ({ input, durationSeconds }: ToolSource, args: string[]): ToolCommand => ({
  args: ['-i', input, ...FIRST_STREAMS, ...args],
  durationSeconds,
});

const COMMANDS: { [Name in Tool]: (options: ToolOptions[Name], source: ToolSource) => ToolCommand } = {
  compress({ level }, source) {
    const { longSide, crf, soundRate } = LEVELS[level];
    const width = even(`if(gte(iw,ih),min(iw,${longSide}),iw*min(1,${longSide}/ih))`);
    const height = even(`if(gte(iw,ih),ih*min(1,${longSide}/iw),min(ih,${longSide}))`);
    const encoding = codecs(source, { crf, preset: 'medium', soundRate });
    return whole(source, [...picture(source, `scale=w=${width}:h=${height}`), ...encoding, ...FAST_START]);
  },
  convert({ format }, source) {
    if (format !== 'gif')
      return whole(source, [
        ...picture(source, evenSides(source)),
        ...codecs(source),
        ...(format === 'mp4' ? FAST_START : []),
      ]);
    const seconds = Math.min(source.durationSeconds || GIF_MAX_SECONDS, GIF_MAX_SECONDS);
    // GIFs only support square pixels.
    const square = source.pixelAspect === 1 ? '' : 'scale=iw*sar:ih,setsar=1';
    const filter = [square, GIF_SIZE, source.colours, GIF_PALETTE].filter(Boolean).join();
    return {
      args: ['-t', fixedText(seconds, 3), '-i', source.input, '-filter_complex', filter, '-loop', '0'],
      durationSeconds: seconds,
    };
  },
  trim: ({ start, end }, source) => ({
    args: [
      ...['-ss', fixedText(start, 3), '-i', source.input, '-t', fixedText(end - start, 3)],
      ...FIRST_STREAMS,
      ...picture(source, evenSides(source)),
      ...codecs(source),
      ...FAST_START,
    ],
    durationSeconds: end - start,
  }),
  crop({ aspect, place = 0.5 }, source) {
    const ratio = fixedText(CROP_RATIOS[aspect] / source.pixelAspect, 6);
    const size = `w=${even(`min(iw,ih*${ratio})`)}:h=${even(`min(ih,iw/${ratio})`)}`;
    const share = fixedText(place, 4);
    const filter = `crop=${size}:x=(iw-ow)*${share}:y=(ih-oh)*${share}`;
    return whole(source, [...picture(source, filter), ...codecs(source), ...FAST_START]);
  },
  audio: ({ format }, source) => whole(source, ['-vn', ...AUDIO_CODECS[format]]),
};

export function buildToolArgs<Name extends Tool>(
  job: {
    tool: Name;
    options: ToolOptions[Name];
    input: string;
    output: string;
    marks?: FileMarks;
  } & Partial<ToolSource>,
): ToolCommand {
  const { tool, options, input, output, hasAudio = true, hasOddSide = false, pixelAspect = 1 } = job;
  const { colours = '', marks = {} } = job;
  const source = {
    input,
    hasAudio,
    hasOddSide,
    pixelAspect,
    colours,
    durationSeconds: positiveOr(job.durationSeconds, 0),
  };
  const { args, durationSeconds } = COMMANDS[tool](options, source);
  // A part of a video doesn't begin at the timecode of the whole.
  const kept = Object.entries(marks).filter(([name]) => name !== 'timecode' || tool !== 'trim');
  const metadata = kept.flatMap(([name, text]) => ['-metadata', `${name}=${text}`]);
  return { args: [...HEAD, ...args, ...metadata, output], durationSeconds };
}
