/** Downloads a font from the catalogue and adds it to the user's fonts. */
import { extname } from 'node:path';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { type FetchAsset, type FetchFailure, PACKAGE_SOURCES } from '../fetch-asset.ts';
import type { CurrentFontPreset } from '../shorts-font-presets.ts';
import { addFontBytes, listUserFonts, MAX_ADD_FONT_BYTES, type Woff2Decoder } from '../user-fonts.ts';
import { type DownloadableFont, FONT_CATALOG, TRANSLATION_FONTS } from './font-catalog.ts';

/**
 * The limit passed to `fetchAsset` for one font, in milliseconds: two minutes.
 */
const FETCH_TIMEOUT_MS = 120_000;
/**
 * A reason without an entry here reaches the caller under its own name, through the `??` in
 * `download`.
 */
const REASONS: Partial<Record<FetchFailure, string>> = { changed: 'bad-font', timeout: 'offline' };

export type InstalledFont = OkAnswer<{ family: string; file?: string; preset?: CurrentFontPreset }>;

/**
 * Returns one address per package source, in the order of that list. The path is encoded piece by
 * piece so that its slashes survive: `a b/c.woff2` becomes `a%20b/c.woff2`.
 */
function fontUrls({ source: { pkg, ref, path } }: DownloadableFont): string[] {
  const file = path.split('/').map(encodeURIComponent).join('/');
  return PACKAGE_SOURCES.map((base) => `${base}/${pkg}@${ref}/${file}`);
}

export interface FontStoreOptions {
  /** Folder of the user's fonts. */
  dir: string;
  fetchAsset: FetchAsset;
  decodeWoff2: Woff2Decoder;
  fonts?: readonly DownloadableFont[];
}

export function createFontStore({
  dir,
  fetchAsset,
  decodeWoff2,
  fonts = [...FONT_CATALOG, ...TRANSLATION_FONTS],
}: FontStoreOptions) {
  // Running installations by font id. Calls for the same id share one promise, so the font is
  // downloaded and added once.
  const pending = new Map<string, Promise<InstalledFont>>();

  async function download(font: DownloadableFont): Promise<InstalledFont> {
    const fetched = await fetchAsset({
      urls: fontUrls(font),
      maxBytes: MAX_ADD_FONT_BYTES,
      timeoutMs: FETCH_TIMEOUT_MS,
      digest: { algorithm: 'sha256', hex: font.sha256 },
    });
    if (!fetched.ok) return failed(REASONS[fetched.reason] ?? fetched.reason);
    const ext = extname(font.source.path);
    // Only WOFF2 needs decoding. A null from the decoder skips `addFontBytes` and ends as
    // `bad-font`.
    const plain = ext === '.woff2' ? await decodeWoff2(fetched.bytes) : { sfnt: fetched.bytes, ext };
    const added = plain && (await addFontBytes(dir, plain));
    return added?.ok ? { ok: true, family: added.family, file: added.file } : failed('bad-font');
  }

  /** Rejects when the folder can't be written. */
  async function install(id: string): Promise<InstalledFont> {
    const font = fonts.find((row) => row.id === id);
    if (!font) return failed('unknown-font');
    const { family, preset } = font;
    if (preset) return { ok: true, preset, family };
    // The match is by family, so a font of the same family that came from elsewhere also counts as
    // installed.
    const present = listUserFonts({ dir }).find((own) => own.family === family);
    if (present) return { ok: true, family, file: present.file };
    // No `await` stands between this lookup and the `set` below, so two calls can't both miss. The
    // entry goes on failure too, which lets a later call try again.
    const job = pending.get(id) ?? download(font).finally(() => pending.delete(id));
    pending.set(id, job);
    return job;
  }

  return { install };
}
