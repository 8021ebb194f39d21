/**
 * Rewrites subtitle lines for still pictures, as they look at a chosen moment. Stills are drawn from the first moment
 * of a document, at which later layers are missing and new ones are half transparent. `\t`, `\fad` and `\move` are
 * replaced by their state at the chosen moment; other tags stay unchanged.
 */

import { clamp } from '#shared/numbers.ts';
import { TAG_BLOCKS } from './tag-blocks.ts';

/** The tolerance in seconds for whether a line is visible at the moment. */
export const MOMENT_SLACK = 0.001;
/** An animation that starts within this time belongs to the line's appearance. */
const ENTRY_HEAD_MS = 50;
/** A layer is shown at the latest this long before its end, because it may already be fading out. */
const EXIT_GUARD_SECONDS = 0.15;

/** The layer to which a line belongs. All lines of a layer have the same owner object. */
export interface AssEventOwner {
  layer: { from?: number; to?: number };
  /** How many seconds the layer takes to appear; null when its drawing doesn't say. */
  settle: number | null;
}

interface FreezeFormat {
  formatAssTime: (seconds: number) => string;
}

// ---- Reading ----------------------------------------------------------------------------------------------

export function parseAssTime(text: string): number | null {
  const [, hours, minutes, seconds] = /^\s*(\d+):(\d{1,2}):(\d{1,2}(?:\.\d*)?)\s*$/.exec(text) ?? [];
  if (seconds === undefined) return null;
  return Math.round((Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) * 1000) / 1000;
}

const numberOf = (text: string | undefined) =>
  text !== undefined && /^\s*-?\d+(?:\.\d+)?\s*$/.test(text) ? Number(text) : null;

/** The position of the parenthesis that closes the one at `from`, or the text's length when there is none. */
function closing(text: string, from: number): number {
  let depth = 0;
  for (let at = from; at < text.length; at += 1) {
    if (text[at] === '(') depth += 1;
    else if (text[at] === ')') depth -= 1;
    if (depth === 0) return at;
  }
  return text.length;
}

interface Tag {
  /** The tag's name. Empty for text that isn't a tag. */
  name: string;
  raw: string;
  args: string[];
}

function splitArguments(text: string): string[] {
  const parts = [''];
  let depth = 0;
  for (const character of text) {
    if (character === '(') depth += 1;
    if (character === ')') depth -= 1;
    if (character === ',' && depth === 0) parts.push('');
    else parts[parts.length - 1] += character;
  }
  return parts;
}

/** Splits a block of tags into tags and the text between them. Joined together they give the same block. */
function tagsOf(block: string): Tag[] {
  const tags: Tag[] = [];
  let at = 0;
  while (at < block.length) {
    const head = /^\\[^\\(]*|^[^\\]+/.exec(block.slice(at))![0];
    const open = at + head.length;
    const isTag = head.startsWith('\\');
    if (isTag && block[open] === '(') {
      const close = closing(block, open);
      tags.push({
        name: head.slice(1).trim(),
        raw: block.slice(at, close + 1),
        args: splitArguments(block.slice(open + 1, close)),
      });
      at = close + 1;
    } else {
      tags.push({ name: isTag ? head.slice(1) : '', raw: head, args: [] });
      at = open;
    }
  }
  return tags;
}

/** Splits a dialogue line into its fields. The last field is the text, which may contain commas. */
function fieldsOf(line: string): string[] | null {
  const parts = line.split(',');
  return parts.length > 9 ? [...parts.slice(0, 9), parts.slice(9).join(',')] : null;
}

const isDialogue = (line: unknown): line is string =>
  typeof line === 'string' && line.startsWith('Dialogue:');

// ---- The moment -------------------------------------------------------------------------------------------

interface Moment {
  elapsed: number;
  duration: number;
}

/** The times of a `\t` tag, and the tags that it animates. */
function readTransform(args: readonly string[]) {
  const leading = args.slice(0, -1).findIndex((arg) => numberOf(arg) === null);
  const count = Math.min(3, leading < 0 ? args.length - 1 : leading);
  const times = args.slice(0, count).map((arg) => numberOf(arg)!);
  return { times, inner: args.slice(count).join(',').trim() };
}

function transformed(args: readonly string[], { elapsed, duration }: Moment): string {
  const { times, inner } = readTransform(args);
  const [from, to] = times.length >= 2 ? [times[0]!, times[1] || duration] : [0, duration];
  const halfway = to > from && elapsed - from >= (to - from) / 2;
  return elapsed >= to || halfway ? inner : '';
}

/** Whether a fade hides the line at the moment; null for invalid arguments. */
function fadedOut(args: readonly string[], { elapsed, duration }: Moment): boolean | null {
  const values = args.map(numberOf);
  if (values.includes(null)) return null;
  const numbers = values as number[];
  if (numbers.length === 2) {
    const [fadeIn, fadeOut] = numbers as [number, number];
    return elapsed < fadeIn / 2 || duration - elapsed < fadeOut / 2;
  }
  if (numbers.length !== 7) return null;
  const [before, shown, after, t1, t2, t3, t4] = numbers as [number, ...number[]];
  const alpha = elapsed < (t1! + t2!) / 2 ? before : elapsed < (t3! + t4!) / 2 ? shown! : after!;
  return alpha >= 128;
}

/** The position that a `\move` tag has reached at the moment; null for invalid arguments. */
function movedTo(args: readonly string[], { elapsed, duration }: Moment): string | null {
  if (args.length !== 4 && args.length !== 6) return null;
  const [x1, y1, x2, y2, ...times] = args.map((arg) => arg.trim()) as [string, string, string, string];
  let [from, to] = times.map((time) => numberOf(time) ?? 0).sort((a, b) => a - b) as [number?, number?];
  if (from === undefined || to === undefined || to <= 0) [from, to] = [0, duration];
  const share = elapsed <= from ? 0 : elapsed >= to ? 1 : (elapsed - from) / (to - from);
  const between = (start: string, end: string) => {
    const [a, b] = [numberOf(start), numberOf(end)];
    if (share === 0 || share === 1 || a === null || b === null) return share < 0.5 ? start : end;
    return String(Math.round(a + (b - a) * share) + 0);
  };
  return `\\pos(${between(x1, x2)},${between(y1, y2)})`;
}

/** Rewrites a block of tags, given without its braces, as it looks some time after its line's start. */
export function resolveOverrides(
  block: string,
  elapsedMs: number,
  durationMs: number,
  /** The state that all blocks of a line share: like libass, only the first fade has an effect. */
  lineState = { fadeSeen: false },
): { tags: string; hidden: boolean } {
  const moment = { elapsed: elapsedMs, duration: durationMs };
  let hidden = false;
  const tags = tagsOf(block).map(({ name, raw, args }) => {
    if (name === 't' && args.length > 0) return transformed(args, moment);
    if (name === 'move') return movedTo(args, moment) ?? raw;
    if (name !== 'fad' && name !== 'fade') return raw;
    const out = fadedOut(args, moment);
    if (out === null) return raw;
    hidden ||= out && !lineState.fadeSeen;
    lineState.fadeSeen = true;
    return '';
  });
  return { tags: tags.join(''), hidden };
}

/** The lines that are visible at the moment, as still lines from 0 to `spanSeconds`. */
export function freezeAssEvents({
  events,
  atSeconds,
  spanSeconds,
  formatAssTime,
}: FreezeFormat & { events: readonly string[]; atSeconds: number; spanSeconds: number }): string[] {
  return events.flatMap((event) => {
    const fields = isDialogue(event) ? fieldsOf(event) : null;
    const start = fields && parseAssTime(fields[1]!);
    const end = fields && parseAssTime(fields[2]!);
    if (!fields || start === null || end === null || !Number.isFinite(atSeconds)) return [event];
    if (atSeconds < start - MOMENT_SLACK || atSeconds > end + MOMENT_SLACK) return [];
    const duration = Math.round((end - start) * 1000);
    const elapsed = clamp(Math.round((atSeconds - start) * 1000), 0, duration);
    const lineState = { fadeSeen: false };
    let hidden = false;
    const text = fields[9]!.replace(TAG_BLOCKS, (block) => {
      const resolved = resolveOverrides(block.slice(1, -1), elapsed, duration, lineState);
      hidden ||= resolved.hidden;
      return `{${resolved.tags}}`;
    });
    if (hidden) return [];
    return [[fields[0], formatAssTime(0), formatAssTime(spanSeconds), ...fields.slice(3, 9), text].join(',')];
  });
}

// ---- Layers -----------------------------------------------------------------------------------------------

/** When the animation of a tag ends, if it begins with its line. Other tags give 0. */
function entryEnd({ name, args }: Tag): number {
  const numbers = args.map(numberOf);
  const ended = (from: number | null | undefined, to: number | null | undefined) =>
    typeof from === 'number' && typeof to === 'number' && from <= ENTRY_HEAD_MS ? Math.max(0, to) : 0;
  if (name === 'fad' || name === 'fade') {
    if (numbers.includes(null)) return 0;
    if (numbers.length === 2) return Math.max(0, numbers[0]!);
    return numbers.length === 7 ? ended(numbers[3], numbers[4]) : 0;
  }
  if (name === 't' && args.length > 0) {
    const { times } = readTransform(args);
    return times.length >= 2 ? ended(times[0], times[1]) : 0;
  }
  if (name !== 'move' || numbers.length !== 6) return 0;
  const [from, to] = numbers.slice(4).sort((a, b) => (a ?? 0) - (b ?? 0));
  return ended(from, to);
}

/** How many milliseconds the tags of these lines need until everything has appeared. */
export function entrySettleMs(events: readonly string[]): number {
  const blocks = events.filter(isDialogue).flatMap((event) => fieldsOf(event)?.[9]?.match(TAG_BLOCKS) ?? []);
  return Math.max(0, ...blocks.flatMap((block) => tagsOf(block.slice(1, -1)).map(entryEnd)));
}

/** The moment at which a layer is shown in a still: completely visible, and not yet fading out. */
export function settledMoment(
  atSeconds: number,
  { from, to }: AssEventOwner['layer'],
  settleSeconds: number | null,
): number {
  if (!Number.isFinite(atSeconds) || !Number.isFinite(from) || !(to! > from!) || to === Infinity) {
    return atSeconds;
  }
  const [start, end] = [from!, to!];
  const latest = Math.max((start + end) / 2, end - EXIT_GUARD_SECONDS);
  return Math.max(atSeconds, Math.min(start + Math.max(0, settleSeconds ?? 0), latest));
}

/**
 * Rewrites the lines of layers for a still, each layer at its own best moment. `owners` has one entry for each event.
 */
export function freezeLayerEvents({
  events,
  owners,
  atSeconds,
  ...rest
}: FreezeFormat & {
  events: readonly string[];
  owners: readonly (AssEventOwner | null | undefined)[];
  atSeconds: number;
  spanSeconds: number;
}): string[] {
  const linesOf = new Map<AssEventOwner, string[]>();
  for (const [index, event] of events.entries()) {
    const owner = owners[index];
    if (owner) linesOf.set(owner, [...(linesOf.get(owner) ?? []), event]);
  }
  const momentOf = new Map(
    [...linesOf].map(([owner, lines]) => {
      const settle = Math.max(owner.settle ?? 0, entrySettleMs(lines) / 1000);
      return [owner, settledMoment(atSeconds, owner.layer, settle)];
    }),
  );
  return events.flatMap((event, index) => {
    const owner = owners[index];
    const moment = (owner && momentOf.get(owner)) ?? atSeconds;
    return freezeAssEvents({ ...rest, events: [event], atSeconds: moment });
  });
}
