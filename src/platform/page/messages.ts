import type { CloseReason } from '../types.ts';

/** Messages of the page that need an answer. */
export type PageQuestion =
  | { kind: 'request'; id: number; channel: string; args: unknown[] }
  /** Asks for the path of the file that the page stores under this id. */
  | { kind: 'file-path'; id: number };

/** Events of the window that only the page can notice. */
export type WindowNews =
  | { kind: 'window-changed' }
  | { kind: 'focus'; on: boolean }
  | { kind: 'user-zoom'; direction: 'in' | 'out' }
  | { kind: 'context-menu'; isEditable: boolean; selectionText: string }
  | { kind: 'command'; id: number }
  | { kind: 'open-menu' }
  | { kind: 'new-window'; url: string }
  | { kind: 'raise-dialog' }
  | { kind: 'notice-click'; id: number }
  | ({ kind: 'stored' } & KeptValue);

/** A value that the page has put into its local storage. */
export interface KeptValue {
  key: string;
  /** Null when the page has removed it. */
  text: string | null;
}

/**
 * The page's messages while a window closes. "close-heard" comes immediately, and the answer to the question when
 * saving has finished.
 */
export type Farewell =
  { kind: 'close-heard' } | { kind: 'close-answer'; agrees: boolean } | { kind: 'unloaded' };

/** All messages of the page. They arrive in the order in which they were sent. "unloaded" is always the last one. */
export type FromPage = PageQuestion | WindowNews | Farewell;

/**
 * Why the page got no file: the system has no program for file dialogs, the program failed, or the page's file field
 * didn't take the chosen files.
 */
export type DialogFault = 'no-program' | 'failed' | 'not-taken';

export type ToPage =
  | { kind: 'answer'; id: number; value?: unknown; error?: string }
  | { kind: 'push'; channel: string; value: unknown }
  | { kind: 'may-close'; reason: CloseReason }
  | { kind: 'unload' }
  | { kind: 'shortcuts'; shortcuts: Shortcut[] }
  | { kind: 'menu'; rows: MenuRow[]; atPointer: boolean }
  | { kind: 'modal'; on: boolean; fault?: DialogFault }
  | { kind: 'notice'; id: number; title: string; body: string };

export interface Shortcut {
  /** The id of the command. */
  id: number;
  /**
   * The character that the key writes. For letters and digits it is the one printed on the key, because the Korean
   * layout writes others.
   */
  key: string;
  /** The main modifier key: Command on macOS, Ctrl elsewhere. */
  main: boolean;
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
}

export interface MenuRow {
  /** The id of the command. Absent for separators and for rows that open a submenu. */
  id?: number;
  label: string;
  keys: string;
  enabled: boolean;
  checked: boolean;
  rows?: MenuRow[];
}

/** The values that the server writes into a document for its scripts. */
export interface PageSetup {
  token: string;
  platform: string;
  args: readonly string[];
}
