/** Reads a web address that the user pasted, with or without surrounding blanks; null for anything else. */
export function webUrlOf(value: unknown, maxChars = Number.POSITIVE_INFINITY): URL | null {
  const text = typeof value === 'string' ? value.trim() : '';
  if (text.length > maxChars || !URL.canParse(text)) return null;
  const url = new URL(text);
  return url.protocol === 'https:' || url.protocol === 'http:' ? url : null;
}
