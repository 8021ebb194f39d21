// Makes one clip of a whole long video. It keeps what a plan selects, or everything, without pauses and fillers.
import type { SourceSeconds } from '#shared/clocks.ts';
import { transcriptKeyOf } from '#shared/project/checks/recommendation.ts';
import type { CommandOf, EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { ASPECTS, type Aspect, cutKept, type Project, roundSeconds } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { wholeRange } from '../proposals/asking/ask.ts';
import { snapRangeToSpeech } from '../proposals/candidate-cuts.ts';
import { hookCommands } from '../proposals/opening-hook.ts';
import { speechKeeps } from '../script/fillers.ts';
import type { SourceStretch } from '../script/script-cuts.ts';
import { type CutSettings, cleanCutSettings } from './cut-settings.ts';
import { cleanLongformPlan, joinedKeeps, type LongformPlan, MAX_LONG_TITLE_CHARS, planText } from './plan.ts';

export interface LongformAsk {
  settings: CutSettings;
  /** Title for a clip whose plan has none. */
  title: string;
}

/** An answer that arrived after the user had left its screen. */
export interface HeldLongform extends LongformAsk {
  plan: LongformPlan | null;
  /** The ids of the orders that have brought the plan. */
  orders?: readonly string[];
  transcriptKey: string;
  askedAt: number;
}

/** Returns the film format closest to the shape of the source. */
export function aspectOfSource({ source }: Project): Aspect {
  const own = source?.width && source.height ? source.width / source.height : 16 / 9;
  const distance = (aspect: Aspect) => {
    const [width, height] = aspect.split(':').map(Number);
    return Math.abs(Math.log(width! / height! / own));
  };
  return ASPECTS.reduce((best, aspect) => (distance(aspect) < distance(best) ? aspect : best));
}

function longClip(
  project: Project,
  plan: LongformPlan | null,
  { settings, title }: LongformAsk,
  newId: () => string,
): CommandOf<'add-clip'> | null {
  const { words = [], sentences = [], language } = project.transcript ?? {};
  const { from, to } = wholeRange(project);
  const { tempo, fillers, pauseAuto, pause, points } = settings;
  // The edges of a plan may lie inside a word.
  const wanted = plan
    ? joinedKeeps(plan.keep.map((keep) => snapRangeToSpeech(keep, words, to)))
    : [{ start: from, end: to }];
  const rule = pauseAuto ? pause : { ...pause, overSeconds: Number.POSITIVE_INFINITY };
  const parts = wanted.map(({ start, end }) =>
    speechKeeps(words, to, tempo, { start: Math.max(start, from), end }, { fillers, language, rule }),
  );
  const keeps = parts.flatMap((part) => part.keeps).filter(({ start, end }) => cutKept(start, end));
  // A plan that lies completely outside the wanted part is ignored.
  if (keeps.length === 0 && plan) return longClip(project, null, { settings, title }, newId);
  if (keeps.length === 0 || sentences.length === 0) return null;
  const sum = (counts: number[]) => counts.reduce((total, count) => total + count, 0);
  return {
    type: 'add-clip',
    clipId: newId(),
    title: plan?.title || title,
    segments: keeps.map(({ start, end }) => ({ id: newId(), sourceStart: start, sourceEnd: end })),
    plan: {
      sourceSeconds: roundSeconds(to - from),
      keptSeconds: roundSeconds(sum(keeps.map(({ start, end }) => end - start))),
      tempo,
      fillers: sum(parts.map((part) => part.fillers)),
      pauses: sum(parts.map((part) => part.pauses)),
      summary: plan?.summary,
      chapters: plan?.chapters,
      suggest: { fillers, ...points },
    },
  };
}

/** Returns no commands when nothing would stay. */
export function longformCommands(
  project: Project,
  plan: LongformPlan | null,
  ask: LongformAsk,
  newId: () => string,
): EditCommand[] {
  const add = longClip(project, plan, ask, newId);
  if (!add) return [];
  const { clipId } = add;
  const { hook, lineChars } = ask.settings;
  const design = { aspect: aspectOfSource(project), ...(lineChars !== null && { maxLineChars: lineChars }) };
  const opening = hook ? hookCommands(applyCommand(project, add), clipId, 'copy', newId) : [];
  return [add, { type: 'set-design', clipId, design }, ...opening];
}

interface KeepMap {
  keeps: SourceStretch[];
  keptSeconds: SourceSeconds;
  sourceSeconds: SourceSeconds;
  fillers: number;
  pauses: number;
}

/** Returns what the cut will keep, to show it before the clip is made. */
export function longformKeepMap(
  project: Project,
  plan: LongformPlan | null,
  settings: CutSettings,
): KeepMap | null {
  const add = longClip(project, plan, { settings, title: '' }, () => 'map');
  if (!add?.plan || !add.segments) return null;
  const { keptSeconds, sourceSeconds, fillers = 0, pauses = 0 } = add.plan;
  const keeps = add.segments.map(({ sourceStart, sourceEnd }) => ({ from: sourceStart, to: sourceEnd }));
  return { keeps, keptSeconds, sourceSeconds, fillers, pauses };
}

/** Returns null when the project has another transcript by now, and no commands when it has this very cut. */
export function heldLongformCommands(
  project: Project,
  value: unknown,
  newId: () => string,
  fallbackTitle: string,
): EditCommand[] | null {
  const held = asRecord(value);
  const { source, transcript } = project;
  if (!held || !source || !transcript || held.transcriptKey !== transcriptKeyOf(transcript)) return null;
  const ask = {
    settings: cleanCutSettings(held.settings),
    title: planText(held.title, MAX_LONG_TITLE_CHARS) || fallbackTitle,
  };
  const plan = cleanLongformPlan(held.plan, source.durationSeconds);
  const commands = longformCommands(project, plan, ask, newId);
  const [add] = commands;
  return add && applyCommand(project, add) === project ? [] : commands;
}
