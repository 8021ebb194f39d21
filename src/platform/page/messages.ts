/** What a page's end of the connection tells the core. Messages arrive in the order they were sent. */
export type FromPage =
  | { kind: 'request'; id: number; channel: string; args: unknown[] }
  /** Asks for the path of the file that the page keeps under this number. */
  | { kind: 'file-path'; id: number }
  /** All that the page had to say on leaving is sent. */
  | { kind: 'unloaded' }
  | { kind: 'window-changed' }
  | { kind: 'focus'; on: boolean }
  | { kind: 'user-zoom'; direction: 'in' | 'out' }
  | { kind: 'context-menu'; isEditable: boolean; selectionText: string }
  | { kind: 'command'; id: number }
  | { kind: 'open-menu' }
  | { kind: 'new-window'; url: string }
  | { kind: 'notice-click'; id: number };

export type ToPage =
  | { kind: 'answer'; id: number; value?: unknown; error?: string }
  | { kind: 'push'; channel: string; value: unknown }
  | { kind: 'unload' }
  | { kind: 'shortcuts'; shortcuts: Shortcut[] }
  | { kind: 'menu'; rows: MenuRow[]; atPointer: boolean }
  | { kind: 'modal'; on: boolean }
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
