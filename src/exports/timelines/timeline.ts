/** The common parts of all timeline formats: reading their input, and writing XML text. */
import { escapeHtml } from '#shared/html.ts';
import { clamp, finiteNumber, positiveOr } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { type EditCut, editPoints, frameRateOf } from './edit-cuts.ts';

export interface EditTimelineInput {
  name?: string;
  sourcePath: string;
  /** The name under which the user knows the source, which is stored under another. */
  sourceName?: string;
  /** The width in which players show the source. */
  width?: number;
  height?: number;
  sourceDurationSeconds?: number;
  /** The frame rate as text, such as "30000/1001". */
  frameRate: string;
  segments: readonly EditCut[];
  audioChannels?: number;
  sampleRate?: number;
  /** The clip's speed. */
  speed?: number;
}

/** Accepts paths from any system. */
export const sourceNameOf = ({
  sourceName,
  sourcePath,
}: Pick<EditTimelineInput, 'sourceName' | 'sourcePath'>) =>
  sourceName || sourcePath.split(/[\\/]/).at(-1) || 'source';

/** Reads the source's name from a request of the page. */
export function sourceNameIn(request: unknown): string | undefined {
  const name = asRecord(request)?.sourceName;
  return typeof name === 'string' ? name.slice(0, MAX_NAME_UNITS) : undefined;
}

const MAX_NAME_UNITS = 255;

const wholeOr = (value: unknown, fallback: number) => Math.round(positiveOr(finiteNumber(value), fallback));

export function timelineOf(input: EditTimelineInput) {
  const rate = frameRateOf(input.frameRate);
  const { points, totalFrames } = editPoints(input.segments, rate.fps, input.speed);
  const measuredFrames = wholeOr((input.sourceDurationSeconds ?? 0) * rate.fps, 0);
  return {
    name: input.name || 'Sequence',
    sourceName: sourceNameOf(input),
    rate,
    points,
    totalFrames,
    // When the source's length is unknown, it is assumed to contain all cuts.
    sourceFrames: points.reduce((most, { out }) => Math.max(most, out), Math.max(1, measuredFrames)),
    width: wholeOr(input.width, 1920),
    height: wholeOr(input.height, 1080),
    audioChannels: clamp(wholeOr(input.audioChannels, 2), 1, 8),
    sampleRate: wholeOr(input.sampleRate, 48_000),
  };
}

export function pathUrlOf(path: string): string {
  const parts = path
    .replace(/\p{Surrogate}/gu, '\ufffd')
    .replaceAll('\\', '/')
    .replace(/^\//, '')
    .split('/')
    .map((part, place) => (place === 0 && /^[a-z]:$/i.test(part) ? part : encodeURIComponent(part)));
  return `file://localhost/${parts.join('/')}`;
}

/** Characters that are invalid in XML. A single one would make the file unreadable. */
const NOT_XML_CHAR = /[^\t\n\r\x20-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;

export const escapeXml = (text: string) =>
  escapeHtml(text.replace(NOT_XML_CHAR, '')).replaceAll('&#39;', '&apos;');
