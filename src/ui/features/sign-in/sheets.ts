// The sheets at the page root, and the one way from a refused call to the right one of them.
import { type ConsentKind, needsTerms } from '#server/consent/consent-meta.ts';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { createStore } from '#ui/kit/store.ts';
import { auth, refreshAuth } from './auth-store.ts';
import { REFUSALS } from './ko-sign-in.ts';

/** "local": the user would rather have the speech heard on this computer. */
export type SheetEnd = 'yes' | 'no' | 'local';

interface Sheet {
  id: number;
  kind: 'sign-in' | 'terms' | 'unreadable' | ConsentKind;
  canLocal: boolean;
  end(how: SheetEnd): void;
}

/** The first one is shown. */
export const sheets = createStore({ waiting: [] as readonly Sheet[] });
let count = 0;

/** One answer ends all sheets of its kind. */
export function openSheet(kind: Sheet['kind'], canLocal = false): Promise<SheetEnd> {
  count += 1;
  return new Promise((end) =>
    sheets.set({ waiting: [...sheets.get().waiting, { id: count, kind, canLocal, end }] }),
  );
}

export function endSheets(kind: Sheet['kind'], how: SheetEnd): void {
  const { waiting } = sheets.get();
  sheets.set({ waiting: waiting.filter((sheet) => sheet.kind !== kind) });
  for (const sheet of waiting) if (sheet.kind === kind) sheet.end(how);
}

/** Which sheet the account calls for. */
export async function termsSheetDue(): Promise<'terms' | 'unreadable' | null> {
  const answer = await qxDesktop!.shorts.consent.get().catch(() => null);
  // The read may have been the one whose renewal failed.
  await refreshAuth();
  if (!auth.get().state?.signedIn) return null;
  if (!answer || answer.unknown) return 'unreadable';
  return needsTerms(answer.meta) ? 'terms' : null;
}

/** "yes" when nothing stands in the way any more: the user has agreed, or is a guest now. */
export async function settleTerms(canLocal = false): Promise<SheetEnd> {
  const due = await termsSheetDue();
  if (!due) return 'yes';
  const how = await openSheet(due, canLocal);
  return due === 'unreadable' && how === 'yes' ? settleTerms(canLocal) : how;
}

export type Refusal = { next: 'retry' | 'local' } | { next: 'stop'; text: string };

/**
 * For every screen whose call to the own server was refused. It shows the sheet that the reason calls for, and answers
 * whether to call again or which sentence to show. `canLocal` also offers hearing on this computer.
 */
export async function answerRefusal(reason: string | undefined, { canLocal = false } = {}): Promise<Refusal> {
  await refreshAuth();
  const { state } = auth.get();
  let how: SheetEnd = 'no';
  if (reason === 'terms') how = await settleTerms(canLocal);
  if (reason === 'auth' && state?.loginConfigured && !state.signedIn) how = await openSheet('sign-in');
  if (how === 'no') return { next: 'stop', text: REFUSALS[reason ?? ''] ?? reasonText(reason) };
  return { next: how === 'yes' ? 'retry' : how };
}
