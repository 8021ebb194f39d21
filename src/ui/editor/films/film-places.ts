// Where the next film is saved.

import type { QxDesktop } from '#bridge/contract.ts';
import type { PickSavePathPayload } from '#exports/requests.ts';
import type { OfClip } from './make-jobs.ts';

export interface ExportOptions {
  /** The clip's earlier file, which is overwritten without asking. */
  replace?: string;
  /** "dialog": the user wants to choose the place this time. */
  mode?: 'auto' | 'dialog';
}

type PlaceBridge = Pick<QxDesktop['shorts'], 'pickSavePath' | 'quickSavePlace' | 'quickSaveHold'>;

/** `onQuickFolder` is told the name of the folder in which the next film is saved without a dialog, or null. */
export function createFilmPlaces(
  bridge: () => PlaceBridge | undefined,
  onQuickFolder: (name: string | null) => void,
) {
  const readPlace = async () => {
    const place = await bridge()
      ?.quickSavePlace()
      .catch(() => null);
    onQuickFolder(place?.ready || place?.first ? place.folder : null);
    return place;
  };

  /**
   * Returns the first available place: the clip's earlier file, the automatic folder, or the user's choice in the
   * dialog.
   */
  const placeFor = async (of: OfClip, { replace, mode }: ExportOptions) => {
    const shorts = bridge()!;
    const ticketFor = async (question: PickSavePathPayload) => {
      const answer = await shorts.pickSavePath(question);
      return answer.canceled ? null : answer.ticket;
    };
    const place = await readPlace();
    const isQuick = place?.ready || place?.first;
    if (mode === 'dialog') {
      if (isQuick) await shorts.quickSaveHold();
    } else {
      const again = replace && (await ticketFor({ ...of, replace }));
      if (again) return { ticket: again };
      const quick = isQuick && (await ticketFor({ title: of.title, quick: true, first: place.first }));
      if (quick) return { ticket: quick, folder: place.folder };
    }
    const ticket = await ticketFor(of);
    return ticket ? { ticket } : null;
  };

  return { readPlace, placeFor };
}
