/** Writes the cuts as FCPXML 1.9, for Final Cut Pro. Every time is a fraction of a second that falls on a frame. */
import { type EditPoint, type FrameRate, fpsOf, MAX_FPS, RATE_TOLERANCE } from './edit-cuts.ts';
import { type EditTimelineInput, escapeXml, pathUrlOf, timelineOf } from './timeline.ts';

interface FcpxmlInput extends EditTimelineInput {
  eventName?: string;
  /** The source's first timecode in frames. Positions in a camera's file count from it. */
  startFrames?: number;
  hasAudio?: boolean;
}

const SIZE_PREFIX: Record<string, string> = {
  '1280x720': 'FFVideoFormat720p',
  '1920x1080': 'FFVideoFormat1080p',
  '3840x2160': 'FFVideoFormat3840x2160p',
};
const RATE_SUFFIX: Record<'ntsc' | 'whole', Record<number, string>> = {
  ntsc: { 24: '2398', 30: '2997', 60: '5994' },
  whole: { 24: '24', 25: '25', 30: '30', 50: '50', 60: '60' },
};
/** Speeds are rounded to 1/10,000, so that times stay exact fractions. */
const SPEED_GRID = 10_000;

const secondsFraction = (frames: number, { timebase, ntsc }: FrameRate) =>
  ntsc ? ([frames * 1001, timebase * 1000] as const) : ([frames, timebase] as const);

const fcpTime = (frames: number, rate: FrameRate) =>
  frames > 0 ? `${secondsFraction(frames, rate).join('/')}s` : '0s';

const gcd = (a: bigint, b: bigint): bigint => (b === 0n ? a : gcd(b, a % b));

/** The exact time of some frames at a given speed. */
function fcpTimeOver(frames: number, speed: number, rate: FrameRate): string {
  const [ticks, perSecond] = secondsFraction(frames, rate);
  const above = BigInt(ticks) * BigInt(SPEED_GRID);
  const below = BigInt(perSecond) * BigInt(Math.round(speed * SPEED_GRID));
  const common = gcd(above, below);
  return `${above / common}/${below / common}s`;
}

/** The name of a known video format. Other formats have none, and are described by size and frame duration. */
function formatName(width: number, height: number, { timebase, ntsc, fps }: FrameRate): string | undefined {
  const prefix = SIZE_PREFIX[`${width}x${height}`];
  const suffix = RATE_SUFFIX[ntsc ? 'ntsc' : 'whole'][timebase];
  const isEven = ntsc || Math.abs(fps - timebase) <= RATE_TOLERANCE;
  return prefix && suffix && isEven ? prefix + suffix : undefined;
}

/** The frame rate of a video stream from ffprobe. */
export const streamRateText = ({ r_frame_rate: named, avg_frame_rate: average }: Record<string, unknown>) =>
  String(named || average || '30/1');

/**
 * The frame rate for the document. An irregular stream reports a rate such as 90000/1; the usual rate closest to its
 * average is used instead.
 */
export function fcpFrameRate(video: Record<string, unknown>): string {
  const average = fpsOf(video.avg_frame_rate);
  if (!(fpsOf(video.r_frame_rate) > MAX_FPS && average > 0 && average <= MAX_FPS))
    return streamRateText(video);
  const whole = Math.max(1, Math.round(average));
  const isNtsc = whole in RATE_SUFFIX.ntsc && Math.abs(average - whole / 1.001) < Math.abs(average - whole);
  return isNtsc ? `${whole * 1000}/1001` : `${whole}/1`;
}

/**
 * Converts a timecode such as "01:00:00:00" to frames; 0 for an invalid one. With a semicolon, as in "01:00:00;00", it
 * skips some numbers.
 */
export function timecodeFrames(text: unknown, { timebase, ntsc }: FrameRate): number {
  const parts = /^(\d{1,2}):([0-5]\d):([0-5]\d)[:;](\d{2,3})$/.exec(String(text).trim());
  if (!parts) return 0;
  const [hours = 0, minutes = 0, seconds = 0, frames = 0] = parts.slice(1).map(Number);
  const dropped = parts[0].includes(';') && ntsc && timebase % 30 === 0 ? (timebase / 30) * 2 : 0;
  if (frames >= timebase || (seconds === 0 && minutes % 10 !== 0 && frames < dropped)) return 0;
  const allMinutes = hours * 60 + minutes;
  return (
    (allMinutes * 60 + seconds) * timebase + frames - dropped * (allMinutes - Math.floor(allMinutes / 10))
  );
}

/** The lines of an XML element. One without content is written as an empty element. */
function element(name: string, attributes: Record<string, string | number | undefined>, inside?: string[]) {
  const written = Object.entries(attributes).map(([key, value]) =>
    value === undefined ? '' : ` ${key}="${escapeXml(String(value))}"`,
  );
  const opening = `<${name}${written.join('')}`;
  return inside ? [`${opening}>`, ...inside, `</${name}>`].join('\n') : `${opening}/>`;
}

export function buildFcpxml(input: FcpxmlInput): string {
  const { name, sourceName, rate, points, totalFrames, sourceFrames, width, height, ...sound } =
    timelineOf(input);
  const { startFrames = 0, hasAudio = true } = input;
  const time = (frames: number) => fcpTime(frames, rate);

  const clip = ({ in: from, start, end, speed }: EditPoint) => {
    const placed = (firstFrame: number) => ({
      ref: 'r2',
      offset: time(start),
      start: time(firstFrame),
      duration: time(end - start),
      name: sourceName,
    });
    if (!speed) return element('asset-clip', placed(startFrames + from));
    // The start of a clip with another speed counts in its own time, and it must end before its source does.
    const lastFrame = startFrames + sourceFrames;
    const latest = Math.floor(lastFrame / speed + 1e-9) - (end - start);
    return element('asset-clip', placed(Math.min(Math.round((startFrames + from) / speed), latest)), [
      element('timeMap', { preservesPitch: 1 }, [
        element('timept', { time: '0s', value: '0s', interp: 'linear' }),
        element('timept', {
          time: fcpTimeOver(lastFrame, speed, rate),
          value: time(lastFrame),
          interp: 'linear',
        }),
      ]),
    ]);
  };

  const asset = {
    id: 'r2',
    name: sourceName,
    start: time(startFrames),
    duration: time(sourceFrames),
    hasVideo: 1,
    hasAudio: Number(hasAudio),
    format: 'r1',
    ...(hasAudio && { audioSources: 1, audioChannels: sound.audioChannels, audioRate: sound.sampleRate }),
  };
  const src = pathUrlOf(input.sourcePath).replace('file://localhost/', 'file:///');
  const sequence = {
    format: 'r1',
    duration: time(totalFrames),
    tcStart: '0s',
    tcFormat: 'NDF',
    audioLayout: 'stereo',
    audioRate: '48k',
  };
  const document = element('fcpxml', { version: '1.9' }, [
    element('resources', {}, [
      element('format', {
        id: 'r1',
        name: formatName(width, height, rate),
        frameDuration: time(1),
        width,
        height,
      }),
      element('asset', asset, [element('media-rep', { kind: 'original-media', src })]),
    ]),
    element('library', {}, [
      element('event', { name: input.eventName || 'Edit' }, [
        element('project', { name }, [
          element('sequence', sequence, [element('spine', {}, points.map(clip))]),
        ]),
      ]),
    ]),
  ]);
  return `<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE fcpxml>\n${document}\n`;
}
