// The user's last choices, as initial values for screens that ask the same again.
import { tidy } from '#editing/script/speech.ts';
import { HOOK_KINDS, type HookKind, RENDER_QUALITIES } from '#shared/project/project-types.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';

const HOWTOS = ['ai', 'long', 'whole', 'hand'] as const;
export type Howto = (typeof HOWTOS)[number];
const MAX_NOTES = 5;
const KEY = 'qx.editor.choices';

interface RememberedChoices {
  howto?: Howto;
  bgmAuto?: boolean;
  hookKind?: HookKind;
  guestImport?: true;
  exportPreset?: (typeof RENDER_QUALITIES)[number];
  /** The user's latest wishes for proposals, newest first. */
  lastAskNote?: string[];
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Returns the valid parts of an object or its JSON text. */
export function rememberedChoices(value: unknown): RememberedChoices {
  const stored = asRecord(typeof value === 'string' ? parsed(value) : value) ?? {};
  const howto = HOWTOS.find((known) => known === stored.howto);
  const hookKind = HOOK_KINDS.find((known) => known === stored.hookKind);
  const exportPreset = RENDER_QUALITIES.find((known) => known === stored.exportPreset);
  const texts = listOf(stored.lastAskNote);
  const notes = [...new Set(texts.flatMap((text) => (typeof text === 'string' && tidy(text)) || []))];
  return {
    ...(howto && { howto }),
    ...(typeof stored.bgmAuto === 'boolean' && { bgmAuto: stored.bgmAuto }),
    ...(hookKind && { hookKind }),
    ...(stored.guestImport === true && { guestImport: true }),
    ...(exportPreset && { exportPreset }),
    ...(notes.length > 0 && { lastAskNote: notes.slice(0, MAX_NOTES) }),
  };
}

export const readChoices = () => rememberedChoices(readKept(KEY));
export const rememberChoices = (change: RememberedChoices) =>
  writeKept(KEY, rememberedChoices({ ...readChoices(), ...change }));
