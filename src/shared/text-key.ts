/** A short key that stays the same for the same text: FNV-1a over its UTF-8 bytes, as 8 hex digits. */
export function fnv1aKey(text: string): string {
  let hash = 2166136261;
  for (const byte of new TextEncoder().encode(text)) hash = Math.imul(hash ^ byte, 16777619);
  return (hash >>> 0).toString(16).padStart(8, '0');
}
