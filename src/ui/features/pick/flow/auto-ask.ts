// Whether the first proposals for a video are asked of the server without a press.

/** Of local storage; a set mark is "1". */
export const AUTO_ASK_KEYS = {
  asked: (fingerprint: string) => `recommend-asked:${fingerprint}`,
  /** The user chose to cut this project by hand. */
  ownPath: (projectId: string) => `own-path:${projectId}`,
};

interface AutoAskFacts {
  projectId: string;
  fingerprint: string;
  /** The switch of the account screen. */
  on: boolean;
  /** The project is being drafted unattended, and that run asks by itself. */
  autoDraft: boolean;
  signedIn: boolean;
  canCall: boolean;
}

/** Asking costs the user something: what can't be read counts as no. */
export function appAutoAsk(
  storage: Pick<Storage, 'getItem'>,
  { projectId, fingerprint, on, autoDraft, signedIn, canCall }: AutoAskFacts,
): boolean {
  try {
    const asked = storage.getItem(AUTO_ASK_KEYS.asked(fingerprint)) === '1';
    const ownPath = storage.getItem(AUTO_ASK_KEYS.ownPath(projectId)) === '1';
    return on && signedIn && canCall && !ownPath && !asked && !autoDraft;
  } catch {
    return false;
  }
}
