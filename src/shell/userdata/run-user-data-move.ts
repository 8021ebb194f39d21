import type { Shell } from '#platform/types.ts';
import type { Brand } from '#shared/brand.ts';
import { createFsProbe } from './folder-probe.ts';
import { moveUserDataSync, readMovedMarker } from './move-user-data.ts';
import {
  legacyCandidates,
  planUserDataMove,
  type UserDataPlace,
  type UserDataStartup,
  userDataStartup,
} from './user-data-plan.ts';

/** Moves the data of an earlier version. Must run before anything is written into the user-data folder. */
export function runUserDataMove(
  shell: Pick<Shell, 'getPath' | 'version'>,
  brand: Brand,
  place: UserDataPlace,
): UserDataStartup {
  try {
    const current = shell.getPath('userData');
    const candidates = legacyCandidates(current, place, brand);
    if (candidates.length === 0) return { start: true };
    const movedFrom = readMovedMarker(current)?.from ?? null;
    const plan = planUserDataMove(current, candidates, createFsProbe(), movedFrom);
    if (plan.action === 'blocked') console.log(`[user-data] 옮기지 않음(${plan.reason}): ${plan.from}`);
    if (plan.action !== 'move') return userDataStartup(plan);

    const result = moveUserDataSync(plan.from, current, shell.version);
    const outcome = result.ok ? '옮김' : `못 옮김(${result.reason})`;
    console.log(`[user-data] ${outcome}: ${plan.from} → ${current}`);
    return userDataStartup(plan, result);
  } catch (error) {
    console.log(`[user-data] 옮기기 판정 실패: ${error instanceof Error ? error.message : error}`);
    return { start: true };
  }
}
