interface ByteRange {
  start: number;
  /** The last byte of the range, included. */
  end: number;
}

/** Null for an invalid range. The whole file is sent in that case. */
export function parseByteRange(header: string | null, size: number): ByteRange | null {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '');
  if (!match || size <= 0) return null;
  const [, first = '', last = ''] = match;
  if (first === '') {
    const length = Number(last);
    return length > 0 && Number.isFinite(length)
      ? { start: Math.max(0, size - length), end: size - 1 }
      : null;
  }
  const start = Number(first);
  const end = last === '' ? size - 1 : Math.min(Number(last), size - 1);
  return start <= end ? { start, end } : null;
}
