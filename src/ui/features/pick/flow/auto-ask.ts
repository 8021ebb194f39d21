// Decides whether the first proposals for a video are requested automatically.
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';

/** Keys in local storage. The value 1 means true. */
export const AUTO_ASK_KEYS = {
  asked: (fingerprint: string) => `recommend-asked:${fingerprint}`,
  /** The user chose to cut this project by hand. */
  ownPath: (projectId: string) => `own-path:${projectId}`,
};

/** Proposals for a video are requested automatically only once, whoever has asked for the first ones. */
export function noteAsked(fingerprint: string | undefined): void {
  if (fingerprint) writeKept(AUTO_ASK_KEYS.asked(fingerprint), 1);
}

interface AutoAskFacts {
  projectId: string;
  fingerprint: string;
  /** The setting on the account screen. */
  on: boolean;
  /** The project is being drafted automatically, which requests its own proposals. */
  autoDraft: boolean;
  signedIn: boolean;
  canCall: boolean;
}

export function appAutoAsk({
  projectId,
  fingerprint,
  on,
  autoDraft,
  signedIn,
  canCall,
}: AutoAskFacts): boolean {
  const asked = readKept(AUTO_ASK_KEYS.asked(fingerprint)) === 1;
  const ownPath = readKept(AUTO_ASK_KEYS.ownPath(projectId)) === 1;
  return on && signedIn && canCall && !ownPath && !asked && !autoDraft;
}
