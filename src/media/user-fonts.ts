/** Stores the fonts that users add, with one file per family, in a separate folder. */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { mkdir, readFile, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { hasHangulGlyph, parseFontFamily, parseFontStyle, withFontFamily } from './font-file.ts';

/** File types that libass and the name reader support. */
export const FONT_EXTENSIONS: readonly string[] = ['.ttf', '.otf', '.ttc'];
/** File types that users can pick. The last one is decoded before it is stored. */
export const ADD_EXTENSIONS: readonly string[] = [...FONT_EXTENSIONS, '.woff2'];
export const MAX_ADD_FONT_BYTES = 30 * 1024 * 1024;
/** The styles of the built-in fonts whose family has others, too. */
const BUILT_IN_STYLES = new Map([
  ['Pretendard', 'Bold'],
  ['Gothic A1', 'Bold'],
  ['Gowun Batang', 'Regular'],
  ['Noto Sans KR', 'Bold'],
  ['Noto Emoji', 'Bold'],
]);

export interface UserFont {
  /** File name inside the folder. */
  file: string;
  /** The name by which captions refer to the font. Null when the file can't be read. */
  family: string | null;
  sizeBytes: number;
  /** Whether the font can write Korean. Null when this can't be determined. */
  hangul: boolean | null;
}

export type AddFontResult =
  | { ok: true; file: string; family: string; sizeBytes: number; hangul: boolean | null }
  | { ok: false; reason: 'unsupported' | 'unreadable' }
  | { ok: false; reason: 'too-large'; sizeBytes: number };

export interface DecodedFont {
  sfnt: Uint8Array;
  ext: string;
}

/** Returns null for a font that it can't decode. */
export type Woff2Decoder = (bytes: Uint8Array) => Promise<DecodedFont | null>;

const extensionOf = (path: string) => extname(path).toLowerCase();
const isFontFileName = (name: string) => !name.startsWith('.') && FONT_EXTENSIONS.includes(extensionOf(name));

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/**
 * Returns the font files of a folder, sorted by code units and including links. Returns none when the folder can't be
 * read.
 */
export function readFontFileNames(dir: string | null): string[] {
  if (!dir) return [];
  try {
    return readdirSync(dir)
      .filter((name) => isFontFileName(name) && isFile(join(dir, name)))
      .sort();
  } catch {
    return [];
  }
}

/**
 * Keyed by name, size and time, because Korean fonts have several megabytes and the folder is listed after every
 * change.
 */
const readBefore = new Map<string, UserFont>();

/** Unreadable files are listed too, so that the user can remove them. */
export function listUserFonts({ dir }: { dir: string | null }): UserFont[] {
  return readFontFileNames(dir).map((file) => {
    const font: UserFont = { file, family: null, sizeBytes: 0, hangul: null };
    try {
      const path = join(dir!, file);
      const { size, mtimeMs } = statSync(path);
      font.sizeBytes = size;
      const key = `${file}/${size}/${mtimeMs}`;
      if (!readBefore.has(key)) {
        const bytes = readFileSync(path);
        readBefore.set(key, { ...font, family: parseFontFamily(bytes), hangul: hasHangulGlyph(bytes) });
      }
      return readBefore.get(key)!;
    } catch {
      return font;
    }
  });
}

export interface FontToAdd {
  dir: string;
  sourcePath: string;
}

/** Adds run one at a time. Two parallel adds of one family would each remove the other's file. */
const inTurn = createSerialQueue();

/**
 * Stores a font and replaces one of the same family and style. Throws when the folder can't be written, and then keeps
 * the earlier font.
 */
export function addUserFont(font: FontToAdd, decodeWoff2: Woff2Decoder): Promise<AddFontResult> {
  return inTurn(() => storeFont(font, decodeWoff2));
}

/** Stores a font that is in memory, and replaces one of the same family and style. */
export function addFontBytes(dir: string, font: DecodedFont): Promise<AddFontResult> {
  return inTurn(() => writeFont(dir, font));
}

async function storeFont({ dir, sourcePath }: FontToAdd, decodeWoff2: Woff2Decoder): Promise<AddFontResult> {
  const sourceExtension = extensionOf(sourcePath);
  if (!ADD_EXTENSIONS.includes(sourceExtension)) return { ok: false, reason: 'unsupported' };
  let source: Uint8Array;
  try {
    const { size } = await stat(sourcePath);
    if (size > MAX_ADD_FONT_BYTES) return { ok: false, reason: 'too-large', sizeBytes: size };
    source = await readFile(sourcePath);
  } catch {
    return { ok: false, reason: 'unreadable' };
  }
  const font =
    sourceExtension === '.woff2' ? await decodeWoff2(source) : { sfnt: source, ext: sourceExtension };
  return font ? writeFont(dir, font) : { ok: false, reason: 'unreadable' };
}

/**
 * The regular, bold and italic font of a family often have one name. Beside another one, a font gets its own: libass
 * would draw texts in it that are meant for the other.
 */
function withOwnName(dir: string, sfnt: Uint8Array): Uint8Array {
  const family = parseFontFamily(sfnt);
  if (!family) return sfnt;
  const style = parseFontStyle(sfnt);
  const isOther = ({ family: name, file }: UserFont) =>
    name === family && parseFontStyle(readFileSync(join(dir, file))) !== style;
  const isTaken = (BUILT_IN_STYLES.get(family) ?? style) !== style || listUserFonts({ dir }).some(isOther);
  return isTaken ? withFontFamily(sfnt, `${family} ${style}`) : sfnt;
}

async function writeFont(dir: string, added: DecodedFont): Promise<AddFontResult> {
  const font = { ...added, sfnt: withOwnName(dir, added.sfnt) };
  const sizeBytes = font.sfnt.byteLength;
  if (sizeBytes > MAX_ADD_FONT_BYTES) return { ok: false, reason: 'too-large', sizeBytes };
  const family = parseFontFamily(font.sfnt);
  if (!family) return { ok: false, reason: 'unreadable' };

  const file = storedName(family, font);
  const replaced = listUserFonts({ dir }).filter((other) => other.family === family && other.file !== file);
  await mkdir(dir, { recursive: true });
  await replaceFile(join(dir, file), font.sfnt);
  await Promise.all(replaced.map((other) => rm(join(dir, other.file)).catch(() => {})));
  return { ok: true, file, family, sizeBytes, hangul: hasHangulGlyph(font.sfnt) };
}

function storedName(family: string, { sfnt, ext }: DecodedFont): string {
  // Dots at the start are removed, because they would make the file hidden and unlisted.
  const name = family.replace(/[^\w가-힣.-]+/g, '-').replace(/^[-.]+|-+$/g, '') || 'font';
  const hash = createHash('sha256').update(sfnt).digest('hex').slice(0, 8);
  return `${name}-${hash}${ext}`;
}

interface FontRemoval {
  dir: string;
  file: unknown;
  trash(path: string): Promise<void>;
}

export async function removeUserFont({ dir, file, trash }: FontRemoval): Promise<OkAnswer> {
  if (typeof file !== 'string' || basename(file) !== file || !isFontFileName(file))
    return failed('not-found');
  try {
    await trash(join(dir, file));
    return { ok: true };
  } catch {
    return failed('not-found');
  }
}
