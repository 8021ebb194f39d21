import type { CloseReason } from '../types.ts';

/** What wants an answer. */
export type PageQuestion =
  | { kind: 'request'; id: number; channel: string; args: unknown[] }
  /** The path of the file that the page keeps under this number. */
  | { kind: 'file-path'; id: number };

/** What only the page can see of its window. */
export type WindowNews =
  | { kind: 'window-changed' }
  | { kind: 'focus'; on: boolean }
  | { kind: 'user-zoom'; direction: 'in' | 'out' }
  | { kind: 'context-menu'; isEditable: boolean; selectionText: string }
  | { kind: 'command'; id: number }
  | { kind: 'open-menu' }
  | { kind: 'new-window'; url: string }
  | { kind: 'raise-dialog' }
  | { kind: 'notice-click'; id: number };

/** What the core waits for while a window closes. "close-heard" comes at once, its answer when a save has ended. */
export type Farewell =
  { kind: 'close-heard' } | { kind: 'close-answer'; agrees: boolean } | { kind: 'unloaded' };

/** Messages arrive in the order they were sent. The plain "unloaded" is the last of a page. */
export type FromPage = PageQuestion | WindowNews | Farewell;

/** Why a file dialog could not be shown: the system has no program for it, or that failed. */
export type DialogFault = 'no-program' | 'failed';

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
  /** The command to run. */
  id: number;
  /** What the key writes, or for letters and digits what stands on it: a Korean layout writes something else. */
  key: string;
  /** Command on macOS, Ctrl elsewhere. */
  main: boolean;
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
}

export interface MenuRow {
  /** Absent on a separator and on a row that only opens others. */
  id?: number;
  label: string;
  keys: string;
  enabled: boolean;
  checked: boolean;
  rows?: MenuRow[];
}

/** What the server writes into a document for its scripts. */
export interface PageSetup {
  token: string;
  platform: string;
  args: readonly string[];
}
