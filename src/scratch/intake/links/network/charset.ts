import { decodeKorean } from '#kit/decode-text.ts';

const META_SEARCH_BYTES = 4096;
const IN_HEADER = /charset\s*=\s*["']?([\w.:-]+)/i;
const IN_META = /<meta[^>]{0,512}?charset\s*=\s*["']?([\w.:-]+)/i;

export function charsetOf(contentType: string, body: Buffer): string {
  const found = IN_HEADER.exec(contentType) ?? IN_META.exec(body.toString('latin1', 0, META_SEARCH_BYTES));
  return found?.[1] ?? 'utf-8';
}

/** Never throws. An unknown label counts as UTF-8, and invalid bytes become replacement characters. */
export function decoderFor(label: string): { decode(bytes: Buffer): string } {
  try {
    const decoder = new TextDecoder(label);
    return decoder.encoding === 'euc-kr' ? { decode: decodeKorean } : decoder;
  } catch {
    return new TextDecoder();
  }
}
