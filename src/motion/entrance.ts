/**
 * Tells how long a motion takes to appear. A new motion lasts longer than that, and the playhead moves to that moment.
 */

import { clamp } from '#shared/numbers.ts';
import { readingSeconds } from '#shared/project/captions/hand-captions.ts';
import { NEW_LAYER_SECONDS } from '#shared/project/editor-limits.ts';
import type { MotionLayer } from '#shared/project/project-types.ts';
import { idList } from './catalogue.ts';
import { motionDefaultSeconds } from './default-place.ts';
import { drawPlainly } from './motion-size.ts';
import { sampleLines } from './row.ts';
import { motionRow } from './rows.ts';

const LEAST_SECONDS = 0.3;
const UPRIGHT = { x: 1080, y: 1920 };

const lengthOf = (text = '') => [...text].length;

const byTemplate = (rows: [ids: string, seconds: number][]) =>
  new Map(rows.flatMap(([ids, seconds]) => idList(ids).map((id) => [id, seconds] as const)));

const SCENE_SECONDS = byTemplate([
  ['flashback blackout', 1.4],
  ['count-card', 1.2],
  ['scene-card wipe-card push-card', 0.6],
  ['iris-card', 0.9],
  ['place-band', 0.66],
]);

const INFO_SECONDS = byTemplate([
  ['nt-tail', 0.42],
  ['footnote', 0.44],
  ['source', 0.46],
  ['lt-pill nt-two-line', 0.5],
  ['desktop-notice lt-color', 0.56],
  ['live-badge like', 0.58],
  ['phone-notice nt-glass', 0.6],
  ['location date bell', 0.66],
  ['name-tag rec-frame', 0.7],
  ['lt-neon question tip warning', 0.72],
  ['music-card', 0.75],
  ['name-bar lt-side', 0.78],
  ['step link-card nt-tab term yt-bar', 0.8],
  ['lt-dark', 0.82],
  ['nt-underline nt-corner', 0.84],
  ['breaking', 0.85],
  ['lt-stack', 0.86],
  ['lt-bold lt-kicker community-post', 0.88],
  ['lt-clean', 0.9],
  ['lt-mask', 0.96],
  ['post-card', 1],
  ['qna-card', 1.02],
]);

/** Returns null for a template that isn't in the catalogue. */
export function motionEnterSeconds(
  template: string,
  lines: readonly string[],
  seconds: number,
): number | null {
  const row = motionRow(template);
  if (!row) return null;
  const shown = lines.length > 0 ? lines : sampleLines(row);
  const ms = 1000 * seconds;
  function typing(text: string, lead: number, fastest: number, slowest: number): number {
    const count = Math.max(1, lengthOf(text));
    return (lead + clamp((0.6 * ms) / count, fastest, slowest) * count) / 1000;
  }
  switch (template) {
    case 'typewriter':
      return typing(shown[0]!, 380, 40, 110);
    case 'code-type':
      return typing(shown.slice(0, 5).join(''), 420, 25, 70);
    case 'callout-words': {
      const steps = clamp(shown[0]!.trim().split(/\s+/).length, 1, 10) - 1;
      return (160 + steps * clamp((0.66 * ms - 160) / Math.max(1, steps), 120, 300) + 250) / 1000;
    }
    case 'karaoke':
      return clamp(Math.min(0.8 * seconds, 0.4 * Math.max(1, lengthOf(lines[0]))), 0.6, 2.4);
    default:
      return (
        SCENE_SECONDS.get(template) ??
        Math.max(LEAST_SECONDS, drawPlainly({ template, lines, to: seconds }, UPRIGHT).settle ?? 0)
      );
  }
}

/** Returns null for a template without an estimate in this file. */
export function infoMotionEnterSeconds(
  template: string,
  lines: readonly string[],
  seconds: number,
): number | null {
  const all = Math.max(1, lines.length);
  const underTitle = Math.max(1, lines.length - 1);
  switch (template) {
    case 'quote':
      return 0.7 + underTitle * 0.11;
    case 'key-points':
    case 'summary-3':
    case 'toc':
      return 0.74 + (Math.min(5, underTitle) - 1) * 0.09;
    case 'checklist':
      return 0.9 + (Math.min(5, all) - 1) * 0.09;
    case 'specs-list':
      return 0.62 + (Math.min(6, all) - 1) * 0.1;
    case 'hashtag-row':
      return 0.34 + (Math.min(6, all) - 1) * 0.11;
    case 'follow':
    case 'profile-card':
      return Math.min(0.55 * seconds, 1.2) + 0.28;
    case 'subscribe':
      return Math.min(0.55 * seconds, 1.1) + 0.26;
    case 'nt-hand': {
      const name = lines[0] || motionRow(template)!.fields[0]!.sample;
      return (Math.min(700, 160 + 110 * lengthOf(name)) + 580) / 1000;
    }
    default:
      return INFO_SECONDS.get(template) ?? null;
  }
}

type Texts = Pick<MotionLayer, 'template' | 'lines'>;

export function entranceOf({ template, lines }: Texts, seconds: number): number {
  return (
    infoMotionEnterSeconds(template, lines, seconds) ?? motionEnterSeconds(template, lines, seconds) ?? 0
  );
}

/** An entrance adapts to the layer's length, so the length is found step by step. Most texts need one step. */
const MAX_STEPS = 12;
const SAME_SECONDS = 0.01;

/** Returns the length of a layer in which its texts appear and can be read. */
export function usualSeconds(texts: Texts): number {
  let seconds = NEW_LAYER_SECONDS;
  for (let step = 0; step < MAX_STEPS; step += 1) {
    const needed = Math.max(
      motionDefaultSeconds(texts.template, entranceOf(texts, seconds)),
      readingSeconds(texts.lines.join('')),
    );
    if (Math.abs(needed - seconds) < SAME_SECONDS) break;
    seconds = needed;
  }
  return seconds;
}

/**
 * Returns the length of a layer whose lines change. While it has its usual length, that follows the lines. A longer one
 * only grows when the new lines need it, and a shorter one was cut by the user.
 */
export function secondsWithLines(layer: MotionLayer, lines: readonly string[]): number {
  const seconds = layer.to - layer.from;
  const { template } = layer;
  const [before, after] = [layer.lines, lines].map((own) => usualSeconds({ template, lines: [...own] })) as [
    number,
    number,
  ];
  const isUsual = Math.abs(seconds - before) < SAME_SECONDS;
  return isUsual || (seconds > before && seconds < after) ? after : seconds;
}
