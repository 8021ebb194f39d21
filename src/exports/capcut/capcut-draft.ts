/**
 * Builds the content of a CapCut project. The format isn't publicly documented, so the content is based on an empty
 * project (the seed) that the user's own CapCut wrote, and values that aren't set here stay unchanged. Times are
 * microseconds.
 */
import { randomUUID } from 'node:crypto';
import { ASPECT_GEOMETRY } from '#geometry/aspects.ts';
import { positiveOr } from '#shared/numbers.ts';
import { normalizeRotate } from '#shared/orientation.ts';
import type { Aspect } from '#shared/project/project-types.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { SubtitleCue } from '#subtitles/subtitle-files.ts';
import { type EditCut, editPoints } from '../timelines/edit-cuts.ts';
import { sourceNameOf } from '../timelines/timeline.ts';

const US = 1_000_000;

export function canvasOf(aspect: Aspect): Size {
  const { x: width, y: height } = ASPECT_GEOMETRY[aspect].playRes;
  return { width, height };
}

/** `y` is the distance above the centre of the canvas, in halves of its height. */
const TEXT_LOOKS = { caption: { size: 8, y: -0.62 }, title: { size: 10, y: 0.72 } };
const BORDER_WIDTH = 0.08;

export type Seed = Record<string, unknown>;
export type SeedReason = 'broken' | 'encrypted' | 'not-capcut' | 'not-empty';

/** A crop in pixels of the rotated source. */
export interface CropBox {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface DraftCut extends EditCut {
  /** The part of the source that fills the canvas. Null shows the whole source. */
  crop: CropBox | null;
}

export interface DraftInput {
  aspect: Aspect;
  sourcePath: string;
  sourceName?: string;
  /** The size before the clip's own rotation is applied. */
  sourceWidth: number;
  sourceHeight: number;
  sourceDurationS: number;
  fps: number;
  cuts: readonly DraftCut[];
  speed: number;
  rotate?: number;
  /** Captions with times in seconds of the draft's timeline. The title's end may be infinite. */
  captions: readonly SubtitleCue[];
  title: SubtitleCue | null;
}

export interface BuiltDraft {
  content: string;
  metaPatch: { tm_duration: number };
  counts: { cuts: number; captions: number; title: number };
}

/** Reads JSON text as a record; null for anything else. CapCut may begin a file with a byte order mark. */
export function parseRecord(text: string): Record<string, unknown> | null {
  try {
    return asRecord(JSON.parse(text.trimStart()));
  } catch {
    return null;
  }
}

export function readSeed(body: string): { ok: true; seed: Seed } | { ok: false; reason: SeedReason } {
  const text = body.trimStart();
  if (text && !text.startsWith('{')) return { ok: false, reason: 'encrypted' };
  const seed = parseRecord(text);
  if (!seed) return { ok: false, reason: 'broken' };
  if (asRecord(seed.platform)?.app_source !== 'cc') return { ok: false, reason: 'not-capcut' };
  const hasContent = listOf(seed.tracks).some((track) => listOf(asRecord(track)?.segments).length > 0);
  return hasContent ? { ok: false, reason: 'not-empty' } : { ok: true, seed };
}

const NUMBER = String.raw`(\d+(?:\.\d+)?)`;
const PLAIN_FILL = /^scale=\d+:\d+:force_original_aspect_ratio=increase,crop=(\d+):(\d+)$/;
const FRAMED_FILL = new RegExp(
  String.raw`^crop='min\(iw\\{1,2},ih\*${NUMBER}\)/${NUMBER}':'min\(iw/[\d.]+\\{1,2},ih\)/[\d.]+'` +
    String.raw`:'\(iw-ow\)\*${NUMBER}':'\(ih-oh\)\*${NUMBER}',scale=\d+:\d+$`,
);

/** Reads the crop from the film's own filter, so that the draft shows the same part. Null for a crop that moves. */
export function cropBoxFromFill(fillText: string, { width, height }: Size): CropBox | null {
  const plain = PLAIN_FILL.exec(fillText)?.slice(1).map(Number);
  const framed = FRAMED_FILL.exec(fillText)?.slice(1).map(Number);
  const [ratio = 0, zoom = 1, alignX = 0.5, alignY = 0.5] = plain ? [plain[0]! / plain[1]!] : (framed ?? []);
  const w = Math.min(width, height * ratio) / zoom;
  const h = Math.min(width / ratio, height) / zoom;
  const isBox = [w, h].every((side) => side > 0 && Number.isFinite(side));
  return isBox ? { x: (width - w) * alignX, y: (height - h) * alignY, w, h } : null;
}

export const turnedSize = ({ width, height }: Size, rotate: unknown): Size =>
  normalizeRotate(rotate) % 180 === 90 ? { width: height, height: width } : { width, height };

const clipOf = ({ scale = 1, x = 0, y = 0, rotation = 0 }) => ({
  alpha: 1,
  flip: { horizontal: false, vertical: false },
  rotation,
  scale: { x: scale, y: scale },
  transform: { x, y },
});

/**
 * CapCut fits the source into the canvas at a scale of 1, so the scale and position of the crop are relative to that.
 */
function videoClip({ crop }: DraftCut, canvas: Size, { rotate, sourceWidth, sourceHeight }: DraftInput) {
  const rotation = normalizeRotate(rotate);
  if (!crop) return clipOf({ rotation });
  const { width, height } = turnedSize({ width: sourceWidth, height: sourceHeight }, rotation);
  const fit = Math.min(canvas.width / width, canvas.height / height);
  const total = canvas.width / crop.w;
  return clipOf({
    rotation,
    scale: total / fit,
    x: ((width / 2 - (crop.x + crop.w / 2)) * total) / (canvas.width / 2),
    y: ((crop.y + crop.h / 2 - height / 2) * total) / (canvas.height / 2),
  });
}

const videoMaterial = (input: DraftInput) => ({
  type: 'video',
  path: input.sourcePath,
  material_name: sourceNameOf(input),
  width: Math.round(input.sourceWidth),
  height: Math.round(input.sourceHeight),
  duration: Math.round(input.sourceDurationS * US),
  has_audio: true,
  category_name: 'local',
  crop: {
    upper_left_x: 0,
    upper_left_y: 0,
    upper_right_x: 1,
    upper_right_y: 0,
    lower_left_x: 0,
    lower_left_y: 1,
    lower_right_x: 1,
    lower_right_y: 1,
  },
  crop_ratio: 'free',
  crop_scale: 1,
});

const textMaterial = (text: string, size: number) => ({
  type: 'text',
  content: JSON.stringify({
    text,
    styles: [
      {
        fill: { content: { solid: { color: [1, 1, 1] } } },
        strokes: [{ content: { solid: { color: [0, 0, 0] } }, width: BORDER_WIDTH }],
        size,
        bold: true,
        // CapCut counts UTF-16 units, as `length` does.
        range: [0, text.length],
      },
    ],
  }),
  font_size: size,
  text_color: '#FFFFFF',
  border_color: '#000000',
  border_width: BORDER_WIDTH,
  alignment: 1,
  typesetting: 0,
  line_spacing: 0.02,
});

interface TimeRange {
  start: number;
  duration: number;
}

interface SegmentParts {
  materialId: string;
  source?: TimeRange;
  target: TimeRange;
  clip: ReturnType<typeof clipOf>;
  speed?: number;
  speedId?: string;
}

const newId = () => randomUUID().toUpperCase();

const segmentOf = ({ materialId, source, target, clip, speed = 1, speedId }: SegmentParts) => ({
  id: newId(),
  material_id: materialId,
  source_timerange: source ?? null,
  target_timerange: target,
  clip,
  speed,
  volume: 1,
  visible: true,
  reverse: false,
  extra_material_refs: speedId ? [speedId] : [],
  render_index: 0,
  track_render_index: 0,
  // Keeps the pitch of faster or slower sound, as in the film.
  ...(speed !== 1 && { is_tone_modify: false }),
});

const trackOf = (type: 'video' | 'text', segments: object[]) => ({
  id: newId(),
  type,
  attribute: 0,
  flag: 0,
  segments,
});

/** Fills a copy of the seed. Throws when every cut is too short for a single frame. */
export function buildCapcutDraft(seed: Seed, input: DraftInput): BuiltDraft {
  const fps = positiveOr(input.fps, 30);
  const { placed, totalFrames } = editPoints(input.cuts, fps, input.speed);
  if (placed.length === 0) throw new Error('no cut left for CapCut draft');
  const timeOf = (frame: number) => Math.round((frame / fps) * US);
  const duration = timeOf(totalFrames);

  const own = asRecord(seed.materials) ?? {};
  const added = {
    videos: [...listOf(own.videos)],
    texts: [...listOf(own.texts)],
    speeds: [...listOf(own.speeds)],
  };
  const addMaterial = (kind: keyof typeof added, fields: object) => {
    const id = newId();
    added[kind].push({ id, ...fields });
    return id;
  };

  const materialId = addMaterial('videos', videoMaterial(input));
  const canvas = canvasOf(input.aspect);
  const cuts = placed.map(({ cut, point: { in: from, start, end, speed = 1 } }) => {
    // The length is computed from both converted ends, so that each cut begins exactly at the end of the previous one.
    const target = { start: timeOf(start), duration: timeOf(end) - timeOf(start) };
    const source = { start: timeOf(from), duration: Math.round(target.duration * speed) };
    const speedId = addMaterial('speeds', { type: 'speed', mode: 0, speed, curve_speed: null });
    return segmentOf({ materialId, source, target, clip: videoClip(cut, canvas, input), speed, speedId });
  });

  const textSegments = (cues: readonly SubtitleCue[], { size, y }: typeof TEXT_LOOKS.title) =>
    cues.flatMap((cue) => {
      const start = Math.max(0, Math.round(cue.start * US));
      const end = Math.min(duration, Math.round(cue.end * US));
      if (!cue.text?.trim() || !(end > start)) return [];
      return segmentOf({
        materialId: addMaterial('texts', textMaterial(cue.text, size)),
        target: { start, duration: end - start },
        clip: clipOf({ y }),
      });
    });
  const captions = textSegments(input.captions, TEXT_LOOKS.caption);
  const title = textSegments(input.title ? [input.title] : [], TEXT_LOOKS.title);

  const tracks = [...listOf(seed.tracks)];
  const free = tracks.findIndex((track) => {
    const { type, segments } = asRecord(track) ?? {};
    return type === 'video' && Array.isArray(segments) && segments.length === 0;
  });
  if (free < 0) tracks.push(trackOf('video', cuts));
  else tracks[free] = { ...asRecord(tracks[free]), segments: cuts };
  for (const segments of [captions, title]) if (segments.length > 0) tracks.push(trackOf('text', segments));

  return {
    content: JSON.stringify({
      ...seed,
      materials: { ...own, ...added },
      tracks,
      canvas_config: { ...asRecord(seed.canvas_config), ...canvas, ratio: input.aspect },
      duration,
    }),
    metaPatch: { tm_duration: duration },
    counts: { cuts: cuts.length, captions: captions.length, title: title.length },
  };
}
