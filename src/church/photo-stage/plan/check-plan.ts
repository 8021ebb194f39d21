/** Checks a plan from the page in the core. Only the form is checked here, and the stage judges the content. */
import { asRecord } from '#shared/record.ts';
import {
  type MediaKind,
  PLAN_MAX_SCENES,
  PLAN_MAX_SECONDS,
  PLAN_MAX_SIDE,
  type StagePlan,
  type StageSound,
} from './stage-plan.ts';

/** The run's files by their picked path. */
type RunTable = ReadonlyMap<string, { kind: MediaKind }>;

const isNumber = (value: unknown): value is number => Number.isFinite(value);
export const isSecond = (value: unknown) => isNumber(value) && value >= 0;
export const isPositive = (value: unknown, max = Infinity) => isNumber(value) && value > 0 && value <= max;
export const isSide = (value: unknown) => isPositive(value, PLAN_MAX_SIDE) && (value as number) % 2 === 0;

/** Whether the list contains only objects that pass. An empty slot fails. */
function allPass(list: unknown, passes: (record: Record<string, unknown>) => boolean): list is unknown[] {
  return Array.isArray(list) && Array.from(list, asRecord).every((record) => record && passes(record));
}

export function checkPlan(value: unknown, table: RunTable): { plan: StagePlan; sound: StageSound[] } | null {
  const kindOf = (id: unknown) => (typeof id === 'string' ? table.get(id)?.kind : undefined);

  function isCell(cell: Record<string, unknown>): boolean {
    const [kind, rect, clip] = [kindOf(cell.id), asRecord(cell.rect), asRecord(cell.clip)];
    if (!kind || cell.kind !== kind || !rect) return false;
    if (!isNumber(rect.x) || !isNumber(rect.y) || !isPositive(rect.w) || !isPositive(rect.h)) return false;
    return kind !== 'video' || (isSecond(clip?.start) && isPositive(clip?.seconds, PLAN_MAX_SECONDS));
  }
  const isSound = ({ id, at, start, seconds }: Record<string, unknown>) =>
    kindOf(id) === 'video' && isSecond(at) && isSecond(start) && isPositive(seconds);

  const plan = asRecord(value);
  if (plan?.v !== 1 || (plan.aspect !== '16:9' && plan.aspect !== '9:16')) return null;
  if (!isSide(plan.width) || !isSide(plan.height) || !isPositive(plan.total, PLAN_MAX_SECONDS)) return null;
  const { scenes, sound = [] } = plan;
  if (!allPass(scenes, ({ start, media }) => isSecond(start) && allPass(media, isCell))) return null;
  if (!isPositive(scenes.length, PLAN_MAX_SCENES) || !allPass(sound, isSound)) return null;
  return { plan: value as StagePlan, sound: sound as StageSound[] };
}
