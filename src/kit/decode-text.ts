import iconv from 'iconv-lite';

/** Reads Korean Windows text (code page 949). Node's own "euc-kr" silently damages syllables such as 똠 and 뷁. */
export const decodeKorean = (bytes: Buffer): string => iconv.decode(bytes, 'cp949');

/**
 * Reads a text file as UTF-16 if it has a byte order mark, as UTF-8 if that is valid, and otherwise as Korean Windows
 * text.
 */
export function decodeTextFile(bytes: Buffer): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return iconv.decode(bytes, 'utf-16le');
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return iconv.decode(bytes, 'utf-16be');
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const hasUtf8Mark = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf;
    return decodeKorean(bytes.subarray(hasUtf8Mark ? 3 : 0));
  }
}
