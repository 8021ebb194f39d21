import { randomBytes } from 'node:crypto';
import { readSmallFile, writeSmallFile } from '#server/small-files.ts';

const INQUIRY_KEY_RE = /^[0-9a-f]{64}$/;

export type InquiryKey = ReturnType<typeof createInquiryKey>;

/** Stores a key with which guests can find their own inquiries again on this computer. */
export function createInquiryKey({ filePath }: { filePath: string }) {
  let key: string | null = null;

  function peek(): string | null {
    key ??= INQUIRY_KEY_RE.exec(readSmallFile(filePath)?.toString().trim() ?? '')?.[0] ?? null;
    return key;
  }

  return {
    peek,
    /**
     * The key, which is created if needed. Null when it can't be written, because an inquiry under a lost key could
     * never be found.
     */
    ensure(): string | null {
      if (peek()) return key;
      const made = randomBytes(32).toString('hex');
      if (writeSmallFile(filePath, `${made}\n`)) key = made;
      return key;
    },
  };
}
