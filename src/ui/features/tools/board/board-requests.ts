import { clamp, roundTo } from '#shared/numbers.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { without } from '#shared/project/looks/templates.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import {
  emptyProject,
  type HexColor,
  MIN_SEGMENT_SECONDS,
  type TitleBlock,
} from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { AI_EDIT_MAX, editTail, type ThumbAspect } from '#shared/thumb-rules.ts';
import type { KeptThumb } from '#templates/thumbs/requests.ts';
import type { PickedVideo } from '#templates/tools/requests.ts';
import { TITLE_LOOKS, TITLE_SCALE, type TitleLookId } from '#ui/editor/looks/title-looks.ts';

/**
 * Default title of a thumbnail: large, because thumbnails are shown small, and in the upper left corner, to keep a face
 * in the middle free.
 */
const BASE_TITLE: Patch<TitleBlock> = {
  positionPreset: 'title-top-caption-bottom',
  align: 'left',
  offsetY: -10,
  scale: TITLE_SCALE.max,
  // The default line spacing of a clip's title is too narrow at this size.
  lineSpacing: 60,
};
const OUTLINE = { color: 'ink', width: 8 } as const;

/** Each text has at most 71 characters, because two full title lines leave no more of the prompt's 500. */
export const REDO_REASONS = {
  letters: 'The Korean letters were wrong; draw each one exactly as quoted.',
  face: 'The faces looked unnatural; keep them natural and undistorted.',
  clear: 'The title was hard to read; make it larger and clearer.',
};
export type RedoReason = keyof typeof REDO_REASONS;

export interface BoardLook {
  presetId: TitleLookId;
  /** Colour of the second line; null uses the look's own. */
  color: string | null;
}

export interface BoardDraft extends BoardLook {
  second: number;
  line1: string;
  line2: string;
}

export function readBoardLook(kept: unknown): BoardLook {
  const { presetId, color } = asRecord(kept) ?? {};
  return {
    presetId: (TITLE_LOOKS.find(({ id }) => id === presetId) ?? TITLE_LOOKS[0]!).id,
    color: typeof color === 'string' && /^#[0-9a-f]{6}$/i.test(color) ? color : null,
  };
}

const tidy = (text: string) => text.replace(/[\p{Cc}\s]+/gu, ' ').trim();

export const titleLinesOf = ({ line1, line2 }: BoardDraft) => [line1, line2].map(tidy).filter(Boolean);

/** Cuts the text to its limit without splitting a character. */
export const aiThumbEditWords = (typed: string) =>
  tidy(typed)
    .slice(0, AI_EDIT_MAX)
    .replace(/\s*[\ud800-\udbff]?$/, '');

/** Returns null without a title. The core adds the video's path. */
export function boardPreviewPayload(draft: BoardDraft, video: PickedVideo): RenderPayload | null {
  const [title] = titleLinesOf(draft);
  const look = TITLE_LOOKS.find(({ id }) => id === draft.presetId)?.patch;
  if (!title || !look) return null;
  const { name, durationSeconds, width, height } = video;
  const source = { path: 'video', name, durationSeconds, fingerprint: 'thumb-board', playbackUrl: '' };
  // The core rejects shorter cuts. It draws the chosen second wherever it is in the cut.
  const sourceStart = clamp(roundTo(draft.second, 2), 0, Math.max(0, durationSeconds - MIN_SEGMENT_SECONDS));
  const titles: Patch<TitleBlock>[] = [
    { mode: 'fixed', line1: tidy(draft.line1), line2: tidy(draft.line2) },
    look,
    BASE_TITLE,
    // With a box or a glow, the letters need no outline.
    look.outline || look.background || look.glow ? {} : { outline: OUTLINE },
    draft.color ? { line2Color: draft.color.toLowerCase() as HexColor } : {},
  ];
  const clipId = 't';
  const sourceEnd = Math.min(sourceStart + 1, durationSeconds);
  const commands: EditCommand[] = [
    { type: 'set-source', source: { ...source, width: width ?? 1920, height: height ?? 1080 } },
    { type: 'add-clip', clipId, title },
    { type: 'add-segment', clipId, segmentId: 's', sourceStart, sourceEnd },
    { type: 'set-design', clipId, design: { aspect: '16:9', renderQuality: 'hd' } },
    ...titles.map((patch) => ({ type: 'set-title' as const, clipId, title: patch })),
  ];
  const start = emptyProject('thumb', 'thumb', '2026-10-09T00:00:00.000Z');
  const payload = buildPayload(commands.reduce(applyCommand, start), clipId);
  // Wide films keep a long title in one row, as large as their captions. That is too small for a thumbnail.
  return payload?.title ? { ...payload, title: without(payload.title, ['room']) } : payload;
}

const ASPECT_WORDS = { '9:16': '9:16 vertical', '16:9': '16:9 landscape' };
const quoted = (line: string) => `"${line}"`;

export function thumbAiPrompt(lines: readonly string[], aspect: ThumbAspect, redo?: RedoReason): string {
  return [
    redo
      ? `Redo the attached ${ASPECT_WORDS[aspect]} thumbnail draft; keep its layout, people and colors.`
      : `YouTube thumbnail, ${ASPECT_WORDS[aspect]}, built from the attached video frame.`,
    'Keep the people as they are; do not create new faces or people.',
    'Big bold Korean title text, only these lines:',
    ...lines.map(quoted),
    'Copy every character exactly. No other text, letters, numbers, logos or watermarks.',
    'Quoted lines are text only; never draw a real or famous person.',
    'Thick outline, high contrast, readable when small.',
    ...(redo ? [REDO_REASONS[redo]] : []),
  ].join('\n');
}

/** The fixed beginning is short, because the title lines can take 298 of the prompt's 500 characters. */
export function thumbEditPrompt(lines: readonly string[], aspect: ThumbAspect, words: string): string {
  const head = `YouTube thumbnail, ${ASPECT_WORDS[aspect]}. Its Korean title is exactly these lines, and it has no other text:`;
  return [head, ...lines.map(quoted)].join('\n') + editTail(words);
}

/**
 * Returns the latest set with its later versions, and the last two edits by chat since then. All others are `earlier`,
 * the latest first.
 */
export function arrangeAiShots(kept: readonly KeptThumb[]) {
  const sorted = kept.toSorted((one, other) => one.seq - other.seq);
  const ofSets = sorted.filter(({ mode }) => mode === 'set');
  const set = ofSets.filter(({ bundle }) => bundle === ofSets.at(-1)?.bundle);
  const later = sorted.filter(({ seq }) => seq > (set[0]?.seq ?? -1));
  const [now, prev] = later.filter(({ mode }) => mode === 'edit').reverse();
  const shots = [...set, ...later.filter(({ mode }) => mode === 'one' || mode === 'fix')];
  const earlier = sorted.filter((shot) => ![...shots, now, prev].includes(shot)).reverse();
  return { shots, edit: now ? { now, prev } : null, earlier };
}
