import type { OkAnswer } from '#shared/answer.ts';
import type { LibraryItem } from '../hub/server/records.ts';

/** In characters. */
export const LIBRARY_TITLE_MAX = 60;
/** The server publishes nothing longer. */
export const LIBRARY_MAX_SECONDS = 1800;
export const TAIL_SECONDS = 4;

/** An item as the page sees it: its signed links stay in the core. */
export interface LibraryRow extends Omit<LibraryItem, 'thumbUrl' | 'previewUrl'> {
  /** A media address; null where the picture could not be fetched. */
  thumb: string | null;
}

/** What the card at the end of a named download shows. */
export interface LibraryCard {
  name: string;
  message: string;
  contact: string;
  markPath: string | null;
}

export type LibraryOrder = { id: string; kind: 'plain' } | { id: string; kind: 'named'; card: LibraryCard };

export interface LibraryUploadForm extends Pick<LibraryItem, 'title' | 'season' | 'slot'> {
  sort?: number;
  /** The picked file is sent as it is, too. */
  keepOriginal?: boolean;
}

export interface LibraryProgress {
  stage: 'download' | 'tail' | 'encode' | 'upload';
  /** From 0 to 1; null while no amount can be told. */
  ratio: number | null;
}

export interface LibraryRequests {
  'church:library-list': () => OkAnswer<{ admin: boolean; items: LibraryRow[] }>;
  'church:library-preview': (payload: { id: string }) => OkAnswer<{ url: string }>;
  /** Reasons: failed, card, busy, cancelled, not_found, church_account, network, disk. */
  'church:library-get': (payload: LibraryOrder) => OkAnswer<{ path: string }>;
  'church:library-cancel': () => { ok: boolean };
  'church:library-reveal': (payload: { filePath: string }) => { ok: boolean };
  /** Asks for the file itself. Reasons: not_admin, busy, canceled, too-long, encode, upload, publish. */
  'church:library-upload': (payload: LibraryUploadForm) => OkAnswer<{ id: string }>;
  'church:library-show': (payload: { id: string; published: boolean }) => { ok: boolean };
}

export interface LibraryPushes {
  'church:library-progress': LibraryProgress;
}
