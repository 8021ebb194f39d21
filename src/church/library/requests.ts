import type { OkAnswer } from '#shared/answer.ts';
import type { LibraryItem } from '../hub/server/records.ts';

/** Characters. */
export const LIBRARY_TITLE_MAX = 60;
/** The server doesn't publish longer videos. */
export const LIBRARY_MAX_SECONDS = 1800;
export const TAIL_SECONDS = 4;

/** An item as the page sees it. Its signed links stay in the core. */
export interface LibraryRow extends Omit<LibraryItem, 'thumbUrl' | 'previewUrl'> {
  /** Address of the thumbnail, or null when it couldn't be downloaded. */
  thumb: string | null;
}

/** Texts on the card at the end of a download with the church's name. */
export interface LibraryCard {
  name: string;
  message: string;
  contact: string;
  markPath: string | null;
}

export type LibraryOrder = { id: string; kind: 'plain' } | { id: string; kind: 'named'; card: LibraryCard };

export interface LibraryUploadForm extends Pick<LibraryItem, 'title' | 'season' | 'slot'> {
  sort?: number;
  /** Also sends the picked file unchanged. */
  keepOriginal?: boolean;
}

export interface LibraryProgress {
  stage: 'download' | 'tail' | 'encode' | 'upload';
  /** From 0 to 1, or null when the progress is unknown. */
  ratio: number | null;
}

export interface LibraryRequests {
  'church:library-list': () => OkAnswer<{ admin: boolean; items: LibraryRow[] }>;
  'church:library-preview': (payload: { id: string }) => OkAnswer<{ url: string }>;
  /** Possible reasons: failed, card, busy, cancelled, not_found, church_account, network, disk. */
  'church:library-get': (payload: LibraryOrder) => OkAnswer<{ path: string }>;
  'church:library-cancel': () => { ok: boolean };
  'church:library-reveal': (payload: { filePath: string }) => { ok: boolean };
  /** Opens the file dialog itself. Possible reasons: not_admin, busy, canceled, too-long, encode, upload, publish. */
  'church:library-upload': (payload: LibraryUploadForm) => OkAnswer<{ id: string }>;
  'church:library-show': (payload: { id: string; published: boolean }) => { ok: boolean };
}

export interface LibraryPushes {
  'church:library-progress': LibraryProgress;
}
