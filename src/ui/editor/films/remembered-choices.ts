// The user's last choices, as initial values for screens that ask the same again.
import { tidy } from '#editing/script/speech.ts';
import { HOOK_KINDS, type HookKind } from '#shared/project/project-types.ts';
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
  /** The user's latest wishes for proposals, newest first. */
  lastAskNote?: string[];
}

function validChoices(value: unknown): RememberedChoices {
  const stored = asRecord(value) ?? {};
  const howto = HOWTOS.find((known) => known === stored.howto);
  const hookKind = HOOK_KINDS.find((known) => known === stored.hookKind);
  const texts = listOf(stored.lastAskNote);
  const notes = [...new Set(texts.flatMap((text) => (typeof text === 'string' && tidy(text)) || []))];
  return {
    ...(howto && { howto }),
    ...(typeof stored.bgmAuto === 'boolean' && { bgmAuto: stored.bgmAuto }),
    ...(hookKind && { hookKind }),
    ...(notes.length > 0 && { lastAskNote: notes.slice(0, MAX_NOTES) }),
  };
}

export const readChoices = () => validChoices(readKept(KEY));
export const rememberChoices = (change: RememberedChoices) =>
  writeKept(KEY, validChoices({ ...readChoices(), ...change }));
