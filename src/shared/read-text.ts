/** Reads text files of unknown origin for page and core. */

/** Every text has spaces and line breaks, of which UTF-16 writes one byte as zero. Other encodings never use it. */
const MIN_ZERO_SHARE = 0.01;

/** The UTF-16 in which a text is written; null for other encodings. Some programs leave out the byte order mark. */
function utf16Of(bytes: Uint8Array): 'utf-16le' | 'utf-16be' | null {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be';
  const zeros = [0, 0];
  bytes.forEach((byte, at) => {
    if (byte === 0) zeros[at % 2]! += 1;
  });
  const [even, odd] = zeros as [number, number];
  if (even + odd <= bytes.length * MIN_ZERO_SHARE) return null;
  return odd >= even ? 'utf-16le' : 'utf-16be';
}

export type OlderEncoding = 'euc-kr' | 'shift_jis' | 'windows-1252';

/** Tells Japanese and Western files from Korean ones, which are the usual. */
function olderEncodingOf(bytes: Uint8Array): OlderEncoding {
  try {
    const text = new TextDecoder('shift_jis', { fatal: true }).decode(bytes);
    if (/\p{Script=Hiragana}/u.test(text)) return 'shift_jis';
  } catch {
    // Not Japanese.
  }
  // An accented letter or a curly quote takes one byte and mostly stands alone. A Korean letter takes two.
  let [odd, even, length] = [0, 0, 0];
  for (const byte of bytes) {
    if (byte >= 0x80) length += 1;
    else if (length > 0) {
      if (length % 2 === 1) odd += 1;
      else even += 1;
      length = 0;
    }
  }
  return odd > even ? 'windows-1252' : 'euc-kr';
}

/** Decodes Unicode and older files. For the latter, page and core have different decoders. */
export function decodeText<Bytes extends Uint8Array>(
  bytes: Bytes,
  decodeOlder: (bytes: Bytes, encoding: OlderEncoding) => string,
): string {
  const utf16 = utf16Of(bytes);
  if (utf16) return new TextDecoder(utf16).decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return decodeOlder(bytes, olderEncodingOf(bytes));
  }
}
