import type { OkAnswer } from '#shared/answer.ts';
import type { ClipState } from '#shared/project/clip-digest.ts';
import type { ViewRow } from './rows.ts';

export type FileState = 'ok' | 'gone' | 'unmounted';

/** A record that the file was published. */
export interface SeenMark {
  accountId: string;
  platform: string;
  at: string;
  state: 'sent' | 'ok';
  jobId: string | null;
  /** The user took over the upload, and may have published the file by hand. */
  byHand?: true;
}

/** The clip whose film a post holds, as it was when the film was made. */
export interface PostedFilm extends ClipState {
  projectId: string;
  clipId: string;
  /** The state of the clip's newest film in the same shape. */
  newest: ClipState;
  /** Numbers that earlier films of the clip said and the newest doesn't, such as a corrected price. */
  oldNumbers: string[];
}

export interface LibraryItem extends Omit<ViewRow, 'fingerprint'> {
  fileState: FileState | 'overwritten';
  /** The playback address; null when the file is missing. */
  url: string | null;
  marks: SeenMark[];
}

export interface ScanCandidate {
  /** Identifies the file for "library:add". Valid once, and only until the next search. */
  token: string;
  name: string;
  size: number;
  modifiedAt: string;
  /** The film is already in the library. */
  known: boolean;
}

type Picked<Fields extends object> = OkAnswer<Fields> | { ok: false; canceled: true };

export interface ExportLibraryRequests {
  'qx:shorts:library:list': () => OkAnswer<{ corrupt: boolean; ledgerBroken: boolean; items: LibraryItem[] }>;
  'qx:shorts:library:thumb': (payload: { id: string }) => OkAnswer<{ url: string }>;
  /** Hides all versions of the clip. The files stay. With `back`, they are shown again. */
  'qx:shorts:library:hide': (payload: { id: string; back?: boolean }) => OkAnswer;
  'qx:shorts:library:reveal': (payload: { id: string }) => OkAnswer;
  'qx:shorts:library:relink': (payload: { id: string }) => Picked<{ differs: boolean }>;
  'qx:shorts:library:scan': () => Picked<{ folderName: string; candidates: ScanCandidate[]; more: boolean }>;
  'qx:shorts:library:add': (payload: { tokens: string[] }) => OkAnswer<{ added: number; skipped: number }>;
}
