import type { Control } from '#ui/places/feature.ts';

interface KeyPattern {
  key: string;
  code?: string;
  shiftKey?: true;
  metaKey?: true;
  altKey?: true;
}

const NAMED_KEYS: Record<string, string> = {
  Space: ' ',
  Esc: 'Escape',
  Enter: 'Enter',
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
  const [, modifiers = '', rest = ''] = /^([⌥⇧⌘]*)(.*)$/su.exec(label) ?? [];
  const name = rest.trim();
  const held = {
    ...(modifiers.includes('⇧') && { shiftKey: true as const }),
    ...(modifiers.includes('⌥') && { altKey: true as const }),
    ...(modifiers.includes('⌘') && { metaKey: true as const }),
  };
  if (/^[a-z]$/i.test(name)) return { key: name.toLowerCase(), code: `Key${name.toUpperCase()}`, ...held };
  const key = NAMED_KEYS[name] ?? (/^[!-~]$/.test(name) ? name : null);
  return key === null ? null : { key, ...held };
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey' | 'metaKey' | 'ctrlKey' | 'altKey'>;

function fits(
  { key, code, shiftKey, metaKey, altKey }: KeyPattern,
  press: KeyPress,
  hasCommandKey: boolean,
): boolean {
  const command = hasCommandKey ? press.metaKey : press.ctrlKey;
  const other = hasCommandKey ? press.ctrlKey : press.metaKey;
  if (command !== Boolean(metaKey) || other || press.altKey !== Boolean(altKey)) return false;
  // Signs such as + may need Shift. Letters are compared by their physical key, because a Korean layout produces other
  // characters.
  const isSign = !code && /^[!-~]$/.test(key);
  if (!isSign && press.shiftKey !== Boolean(shiftKey)) return false;
  return code ? press.code === code : press.key === key;
}

/** Returns the control for a key press. `hasCommandKey` is true on a Mac. */
export function controlOfKey(
  controls: readonly Control[],
  press: KeyPress,
  hasCommandKey: boolean,
): Control | null {
  const isPressed = (label: string) => {
    const pattern = parseShortcutLabel(label);
    return pattern !== null && fits(pattern, press, hasCommandKey);
  };
  return controls.find(({ keys, claimsKey }) => keys?.some(isPressed) && (claimsKey?.() ?? true)) ?? null;
}

/** Formats a key for the user's system: "⇧⌘Z" or "Ctrl+Shift+Z". */
export function keyLabel(label: string, hasCommandKey: boolean): string {
  if (hasCommandKey) return label;
  return `${label.includes('⌘') ? 'Ctrl+' : ''}${label.includes('⌥') ? 'Alt+' : ''}${label.includes('⇧') ? 'Shift+' : ''}${label.replace(/[⌥⇧⌘]/g, '')}`;
}

const TYPED_INPUTS = /^(?:text|search|number|email|url|password|tel|date|time)$/;

/** Whether the user can type into an element, which then needs the keys itself. */
export function takesTyping(target: unknown): boolean {
  const { tagName, type, isContentEditable } = (target ?? {}) as Partial<HTMLInputElement>;
  if (isContentEditable || tagName === 'TEXTAREA' || tagName === 'SELECT') return true;
  return tagName === 'INPUT' && TYPED_INPUTS.test(type ?? 'text');
}

/** Fields store their text when they lose the focus, so this happens before a save, an export or closing. */
export function withTypedText(target: EventTarget | null, run: () => void): void {
  const field = target instanceof HTMLElement && takesTyping(target) ? target : null;
  field?.blur();
  run();
  if (document.activeElement === document.body) field?.focus();
}
