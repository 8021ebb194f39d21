// Messages on the account screen that depend on the core's response.
import type { Answer } from '#bridge/contract.ts';
import type { UsageRow } from '#server/requests.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { DELETION, SOURCES, USAGE } from './ko-account.ts';

/**
 * Null means that there was nothing to clean and nothing was kept; the caller chooses the words
 * for that.
 */
export function sourceTrashLine(result: Answer<'qx:shorts:sources:clean'>): Outcome | null {
  if (!result.ok) {
    // The recovery path is used only for 'trash-failed'. Any other refusal just asks the user to
    // try later.
    const notTrashed = result.recoveryPath ? SOURCES.recovery(result.recoveryPath) : SOURCES.notTrashed;
    return { text: result.reason === 'trash-failed' ? notTrashed : SOURCES.notNow, failed: true };
  }
  const { removed, kept, freedBytes, unsure, reason } = result;
  // Removed copies are reported first, even when the run ended unsure, so the user learns what
  // went to the trash.
  if (removed.length > 0) return { text: SOURCES.removed(removed.length, sizeText(freedBytes)) };
  // When a scan fails on a file, the reason contains a colon and the file name. Other reasons are single words.
  if (unsure) return { text: reason?.includes(':') ? SOURCES.unreadable : SOURCES.notNow, failed: true };
  return kept.length > 0 ? { text: SOURCES.kept(kept.length) } : null;
}

export function usageLine(rows: readonly UsageRow[]): string {
  const sums = new Map<string, UsageRow>();
  for (const row of rows) {
    const key = `${row.kind} ${row.unit}`;
    // Copies the row instead of adding to it, so the caller's rows stay unchanged. Rounding waits
    // until the sums are complete: 0.4 and 0.4 show as 1, not 0.
    sums.set(key, { ...row, amount: row.amount + (sums.get(key)?.amount ?? 0) });
  }
  const parts = [...sums.values()].map(
    ({ kind, amount, unit }) =>
      `${USAGE.kinds[kind]} ${Math.round(amount).toLocaleString('ko')}${USAGE.units[unit]}`,
  );
  return parts.join(' · ') || USAGE.none;
}

export function deletionLine(answer: Answer<'qx:shorts:account:delete'>): Outcome {
  if (!answer.ok) {
    // The first flag in this order wins, and an answer with none of them counts as a plain
    // refusal.
    const doubt = (['partial', 'unsure', 'off'] as const).find((flag) => answer[flag]);
    return { text: DELETION[doubt ?? 'refused'], failed: true };
  }
  const revoked = ('revoked' in answer && answer.revoked) || [];
  // Anything but 'revoked' counts as a connection that may remain, so its platform is named.
  const left = revoked.filter(({ result }) => result !== 'revoked').map(({ platform }) => platform);
  return { text: left.length > 0 ? DELETION.revoked(left) : DELETION.done };
}
