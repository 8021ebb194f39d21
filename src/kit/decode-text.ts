import iconv from 'iconv-lite';

/** Code page 949. Node's own "euc-kr" garbles syllables such as 똠 and 뷁 without an error. */
export const decodeKorean = (bytes: Buffer): string => iconv.decode(bytes, 'cp949');

/** UTF-16 by its mark, else UTF-8, else what Windows writes in Korea. */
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
