import { closeSync, openSync, readSync } from 'node:fs';

const GGML_MAGIC = 0x67676d6c;
/** The vocabulary is at the start of a model file. The rest is never read. */
const HEAD_BYTES = 4 * 1024 * 1024;
const HEADER_VALUES = 11;
const MAX_VOCABULARY = 200_000;

/** Token texts as strings with one character for each byte. */
type Vocabulary = ReadonlySet<string>;

/** Splits a text, given as bytes, into pieces. No token extends over two pieces. */
const SPLIT =
  /'(?:s|t|re|ve|m|ll|d)| ?[A-Za-z]+| ?[0-9]+| ?[^ \t\n\v\f\rA-Za-z0-9]+|[ \t\n\v\f\r]+(?![^ \t\n\v\f\r])|[ \t\n\v\f\r]+/g;

const vocabularies = new Map<string, Vocabulary | null>();

function readHead(path: string): Buffer {
  const file = openSync(path, 'r');
  try {
    const head = Buffer.alloc(HEAD_BYTES);
    return head.subarray(0, readSync(file, head, 0, HEAD_BYTES, 0));
  } finally {
    closeSync(file);
  }
}

/** Throws a RangeError when the vocabulary doesn't fit into the bytes that were read. */
function vocabularyIn(head: Buffer): Vocabulary | null {
  if (head.readUInt32LE(0) !== GGML_MAGIC) return null;
  let at = 4 + HEADER_VALUES * 4;
  const next = () => {
    at += 4;
    return head.readInt32LE(at - 4);
  };
  const melFilterValues = next() * next();
  at += melFilterValues * 4;
  const count = next();
  if (count < 1 || count > MAX_VOCABULARY) return null;
  const tokens = new Set<string>();
  for (let token = 0; token < count; token++) {
    const length = next();
    if (length < 0 || at + length > head.length) return null;
    if (length > 0) tokens.add(head.toString('latin1', at, at + length));
    at += length;
  }
  return tokens;
}

/** Returns null for a missing file or one that is no model. The result is cached until the application ends. */
function readVocab(modelPath: string): Vocabulary | null {
  const known = vocabularies.get(modelPath);
  if (known !== undefined) return known;
  let vocabulary: Vocabulary | null = null;
  try {
    vocabulary = vocabularyIn(readHead(modelPath));
  } catch {
    // Without a vocabulary, characters are counted instead of tokens.
  }
  vocabularies.set(modelPath, vocabulary);
  return vocabulary;
}

/** Returns the number of tokens that whisper makes of the text. */
export function countWhisperTokens(vocabulary: Vocabulary | null, text: string): number | null {
  if (!vocabulary) return null;
  let count = 0;
  for (const [piece] of Buffer.from(text).toString('latin1').matchAll(SPLIT)) {
    let at = 0;
    while (at < piece.length) {
      let end = piece.length;
      while (end > at && !vocabulary.has(piece.slice(at, end))) end -= 1;
      if (end > at) count += 1;
      at = Math.max(end, at + 1);
    }
  }
  return count;
}

/** Returns null when the model's vocabulary can't be read. */
export function promptTokenCount(modelPath: string, prompt: string): number | null {
  if (!prompt) return 0;
  return modelPath ? countWhisperTokens(readVocab(modelPath), prompt) : null;
}
