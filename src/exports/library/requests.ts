import type { OkAnswer } from '#shared/answer.ts';
import type { ViewRow } from './rows.ts';

export type FileState = 'ok' | 'gone' | 'unmounted';

/** A publishing of the file. */
export interface SeenMark {
  accountId: string;
  platform: string;
  at: string;
  state: 'sent' | 'ok';
  jobId: string | null;
  /** The user took the job over, and may have posted the file by hand. */
  byHand?: true;
}

export interface LibraryItem extends Omit<ViewRow, 'fingerprint'> {
  fileState: FileState | 'overwritten';
  /** Only while the file is there. */
  url: string | null;
  marks: SeenMark[];
}

export interface ScanCandidate {
  /** Names the file to "library:add", once, until the next scan. */
  token: string;
  name: string;
  size: number;
  modifiedAt: string;
  /** It is listed already. */
  known: boolean;
}

type Picked<Fields extends object> = OkAnswer<Fields> | { ok: false; canceled: true };

export interface ExportLibraryRequests {
  'qx:shorts:library:list': () => OkAnswer<{ corrupt: boolean; ledgerBroken: boolean; items: LibraryItem[] }>;
  'qx:shorts:library:thumb': (payload: { id: string }) => OkAnswer<{ url: string }>;
  /** Takes all versions of the clip off the list; the files stay. */
  'qx:shorts:library:hide': (payload: { id: string }) => OkAnswer;
  'qx:shorts:library:reveal': (payload: { id: string }) => OkAnswer;
  'qx:shorts:library:relink': (payload: { id: string }) => Picked<{ differs: boolean }>;
  'qx:shorts:library:scan': () => Picked<{ folderName: string; candidates: ScanCandidate[]; more: boolean }>;
  'qx:shorts:library:add': (payload: { tokens: string[] }) => OkAnswer<{ added: number; skipped: number }>;
}
