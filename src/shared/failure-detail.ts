const DETAIL_CHARS = 300;

/** The last 300 characters of an error's text, which say most. They start with a whole line if possible. */
export function failureDetail(error: unknown): string {
  const text = (error instanceof Error ? error.message : String(error ?? '')).trim();
  const letters = Array.from(text);
  if (letters.length <= DETAIL_CHARS) return text;
  const cut = letters.length - DETAIL_CHARS;
  const end = letters.slice(cut).join('');
  const isWholeLine = letters[cut - 1] === '\n';
  return isWholeLine || !end.includes('\n') ? end : end.slice(end.indexOf('\n') + 1);
}
