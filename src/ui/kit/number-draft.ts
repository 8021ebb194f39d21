/** What happened in a number field that holds a pending edit. */
export type NumberEdit =
  | { kind: 'typed'; text: string }
  /** The arrows of the field or the keyboard: a finished value. */
  | { kind: 'stepped'; text: string }
  | { kind: 'enter' }
  | { kind: 'escape' }
  | { kind: 'left' };

interface NumberDraft {
  /** The text that stands in the field instead of the value; null for none. */
  draft: string | null;
  /** The value to send now, or null. */
  send: number | null;
}

/** Typing waits for Enter or for leaving the field: "1" on the way to "12" must not move anything. */
export function nextNumberDraft(edit: NumberEdit, pending: string | null): NumberDraft {
  if (edit.kind === 'typed') return { draft: edit.text, send: null };
  if (edit.kind === 'escape') return { draft: null, send: null };
  const text = edit.kind === 'stepped' ? edit.text : pending;
  const number = text === null || text.trim() === '' ? Number.NaN : Number(text);
  return { draft: null, send: Number.isFinite(number) ? number : null };
}
