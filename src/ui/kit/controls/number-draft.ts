export type NumberEdit =
  | { kind: 'typed'; text: string }
  /** The user pressed the field's arrows or the arrow keys, so the value is final. */
  | { kind: 'stepped'; text: string }
  | { kind: 'enter' }
  | { kind: 'escape' }
  | { kind: 'left' };

interface NumberDraft {
  /** The typed text that the field shows instead of the value; null when there is none. */
  draft: string | null;
  send: number | null;
}

/** A typed number is applied on Enter or when the field loses focus. Otherwise typing "12" would first apply "1". */
export function nextNumberDraft(edit: NumberEdit, pending: string | null): NumberDraft {
  if (edit.kind === 'typed') return { draft: edit.text, send: null };
  if (edit.kind === 'escape') return { draft: null, send: null };
  const text = edit.kind === 'stepped' ? edit.text : pending;
  const number = text === null || text.trim() === '' ? Number.NaN : Number(text);
  return { draft: null, send: Number.isFinite(number) ? number : null };
}
