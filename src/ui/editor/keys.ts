// The editor's keys. One table feeds the key handler, the tooltips and the command palette.

/** ⌘ stands for Ctrl wherever there is no ⌘ key. The first key of a row is the one that is shown. */
export const KEY_TABLE = {
  'toggle-play': ['Space'],
  'frame-back': ['←'],
  'frame-on': ['→'],
  'second-back': ['⇧←'],
  'second-on': ['⇧→'],
  'cut-back': ['↑'],
  'cut-on': ['↓'],
  'to-start': ['Home'],
  'to-end': ['End'],
  split: ['S', '⌘B'],
  'trim-before': ['Q'],
  'trim-after': ['W'],
  remove: ['⌫', 'Del'],
  unpick: ['Esc'],
  undo: ['⌘Z'],
  redo: ['⇧⌘Z', '⌘Y'],
  'zoom-in': ['+', '='],
  'zoom-out': ['-'],
  'zoom-fit': ['⇧Z'],
  export: ['⌘E'],
  save: ['⌘S'],
  palette: ['⌘K'],
} as const satisfies Record<string, readonly string[]>;

export type EditorAction = keyof typeof KEY_TABLE;

export interface KeyPattern {
  key: string;
  code?: string;
  shiftKey?: true;
  metaKey?: true;
}

const NAMED_KEYS: Record<string, string> = {
  Space: ' ',
  Esc: 'Escape',
  Home: 'Home',
  End: 'End',
  Del: 'Delete',
  '⌫': 'Backspace',
  '←': 'ArrowLeft',
  '→': 'ArrowRight',
  '↑': 'ArrowUp',
  '↓': 'ArrowDown',
};

export function parseShortcutLabel(label: string): KeyPattern | null {
  const [, modifiers = '', rest = ''] = /^([⇧⌘]*)(.*)$/su.exec(label) ?? [];
  const name = rest.trim();
  const held = {
    ...(modifiers.includes('⇧') && { shiftKey: true as const }),
    ...(modifiers.includes('⌘') && { metaKey: true as const }),
  };
  if (/^[a-z]$/i.test(name)) return { key: name.toLowerCase(), code: `Key${name.toUpperCase()}`, ...held };
  const key = NAMED_KEYS[name] ?? (/^[!-~]$/.test(name) ? name : null);
  return key === null ? null : { key, ...held };
}

const PATTERNS = Object.entries(KEY_TABLE).flatMap(([action, labels]) =>
  labels.map((label) => ({ action: action as EditorAction, pattern: parseShortcutLabel(label)! })),
);

export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey' | 'metaKey' | 'ctrlKey' | 'altKey'>;

function fits(
  { key, code, shiftKey, metaKey }: KeyPattern,
  press: KeyPress,
  hasCommandKey: boolean,
): boolean {
  const command = hasCommandKey ? press.metaKey : press.ctrlKey;
  const other = hasCommandKey ? press.ctrlKey : press.metaKey;
  if (command !== Boolean(metaKey) || other || press.altKey) return false;
  // A sign such as + may need Shift to be typed; letters are told by their place, as they are others in Korean.
  const isSign = !code && /^[!-~]$/.test(key);
  if (!isSign && press.shiftKey !== Boolean(shiftKey)) return false;
  return code ? press.code === code : press.key === key;
}

/** What a press means in the editor. `hasCommandKey`: this is a Mac. */
export function actionOf(press: KeyPress, hasCommandKey: boolean): EditorAction | null {
  return PATTERNS.find(({ pattern }) => fits(pattern, press, hasCommandKey))?.action ?? null;
}

/** The key of an action as this system's users know it: "⇧⌘Z" or "Ctrl+Shift+Z". */
export function keyLabel(action: EditorAction, hasCommandKey: boolean): string {
  const label = KEY_TABLE[action][0];
  if (hasCommandKey) return label;
  return `${label.includes('⌘') ? 'Ctrl+' : ''}${label.includes('⇧') ? 'Shift+' : ''}${label.replace(/[⇧⌘]/g, '')}`;
}

const TYPED_INPUTS = /^(?:text|search|number|email|url|password|tel|date|time)$/;

/** Whether an element takes the keys itself because one types into it. */
export function takesTyping(target: unknown): boolean {
  const { tagName, type, isContentEditable } = (target ?? {}) as Partial<HTMLInputElement>;
  if (isContentEditable || tagName === 'TEXTAREA' || tagName === 'SELECT') return true;
  return tagName === 'INPUT' && TYPED_INPUTS.test(type ?? 'text');
}
