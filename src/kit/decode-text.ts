import iconv from 'iconv-lite';
import { decodeText } from '#shared/read-text.ts';

/** Reads Korean Windows text (code page 949). Node's own "euc-kr" silently damages syllables such as 똠 and 뷁. */
export const decodeKorean = (bytes: Buffer): string => iconv.decode(bytes, 'cp949');

/** Reads a text file of unknown origin. A damaged UTF-8 file may begin with a byte order mark. */
export const decodeTextFile = (bytes: Buffer): string =>
  decodeText(bytes, (_, encoding) => {
    const hasUtf8Mark = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf;
    if (hasUtf8Mark || encoding === 'euc-kr') return decodeKorean(bytes.subarray(hasUtf8Mark ? 3 : 0));
    return iconv.decode(bytes, encoding);
  });
