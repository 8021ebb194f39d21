// Dialogs for sign-in and consent, and the function that opens the right one after a refused call.
import { type ConsentKind, needsAdult, needsTerms } from '#server/consent/consent-meta.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { auth, onUserChange, refreshAuth } from './auth-store.ts';
import { OTHER_USER, REFUSALS } from './ko-sign-in.ts';

/** "local": the user prefers to transcribe on this computer. */
export type SheetEnd = 'yes' | 'no' | 'local';

interface Sheet {
  id: number;
  kind: 'sign-in' | 'terms' | 'unreadable' | ConsentKind;
  canLocal: boolean;
  end(how: SheetEnd): void;
}

/** Waiting dialogs, of which the first is shown. */
export const sheets = createStore({ waiting: [] as readonly Sheet[] });
let count = 0;

/** Opens a dialog. One response closes all dialogs of the same kind. */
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

/** Returns the dialog that the account requires. */
export async function termsSheetDue(): Promise<'terms' | 'unreadable' | null> {
  const answer = await qxDesktop!.shorts.consent.get().catch(() => null);
  // Reading the account may have revealed that the sign-in has expired.
  await refreshAuth();
  if (!auth.get().state?.signedIn) return null;
  if (!answer || answer.unknown) return 'unreadable';
  return needsTerms(answer.meta) ? 'terms' : null;
}

/** Returns "yes" when nothing blocks the call any more: the user has agreed or is signed out. */
export async function settleTerms(canLocal = false): Promise<SheetEnd> {
  const due = await termsSheetDue();
  if (!due) return 'yes';
  const how = await openSheet(due, canLocal);
  return due === 'unreadable' && how === 'yes' ? settleTerms(canLocal) : how;
}

/**
 * Asks for everything that work without the user needs, since nobody could answer then. Returns whether nothing is
 * missing any more.
 */
export async function settleForUnattended(): Promise<boolean> {
  if ((await settleTerms()) !== 'yes') return false;
  const { consent } = qxDesktop!.shorts;
  const answer = await consent.get().catch(() => null);
  if (!answer || answer.unknown) return false;
  if (!needsAdult(answer.meta)) return true;
  if ((await openSheet('adult')) !== 'yes') return false;
  return consent.set({ adult: true }).then(
    ({ ok }) => ok,
    () => false,
  );
}

/** Who has used the page last. He may have left it while his call was under way. */
let lastUser: string | null = null;
onUserChange(({ signedIn, email }) => {
  if (signedIn) lastUser = email;
});

export type Refusal = { next: 'retry' | 'local' } | { next: 'stop'; text: string };

/**
 * Handles a call that the server refused: opens the dialog for its reason, and returns whether to try again or which
 * message to show. `canLocal` also offers transcription on this computer. Whoever signs in after somebody else isn't made
 * to pay for what that one has pressed.
 */
export async function answerRefusal(reason: string | undefined, { canLocal = false } = {}): Promise<Refusal> {
  await refreshAuth();
  const { state } = auth.get();
  const before = lastUser;
  let how: SheetEnd = 'no';
  if (reason === 'terms') how = await settleTerms(canLocal);
  if (reason === 'auth' && state?.loginConfigured && !state.signedIn) how = await openSheet('sign-in');
  if (how === 'no') return { next: 'stop', text: REFUSALS[reason ?? ''] ?? reasonText(reason) };
  if (how === 'local') return { next: how };
  const isOther = reason === 'auth' && before !== null && before !== auth.get().state?.email;
  return isOther ? { next: 'stop', text: OTHER_USER } : { next: 'retry' };
}
