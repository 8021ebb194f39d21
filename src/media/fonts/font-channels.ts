import type { RequestFrame } from '#bridge/request-frame.ts';
import type { Os } from '#platform/types.ts';
import type { FetchAsset } from '../fetch-asset.ts';
import {
  ADD_EXTENSIONS,
  addUserFont,
  listUserFonts,
  removeUserFont,
  type Woff2Decoder,
} from '../user-fonts.ts';
import type { createFontStore } from './font-store.ts';

interface FontChannelServices {
  getUserFontsDir(): string;
  openDialog: Os['openDialog'];
  trash: Os['trash'];
  fetchAsset: FetchAsset;
  decodeWoff2: Woff2Decoder;
}

/** The table is loaded when it is first needed, not at the start. */
const loadCatalog = () => import('./font-catalog.ts');

export function registerFontChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { getUserFontsDir, openDialog, trash, fetchAsset, decodeWoff2 }: FontChannelServices,
): void {
  handle('qx:shorts:fonts:list', async () =>
    (await loadCatalog()).withoutTranslationFonts(listUserFonts({ dir: getUserFontsDir() })),
  );
  handle('qx:shorts:fonts:add', async () => {
    const { canceled, filePaths } = await openDialog({
      title: '글꼴 파일 고르기',
      filters: [{ name: '글꼴', extensions: ADD_EXTENSIONS.map((extension) => extension.slice(1)) }],
    });
    const [sourcePath] = filePaths;
    if (canceled || !sourcePath) return { canceled: true };
    return { canceled: false, ...(await addUserFont({ dir: getUserFontsDir(), sourcePath }, decodeWoff2)) };
  });
  handle('qx:shorts:fonts:remove', (_event, payload) =>
    removeUserFont({ dir: getUserFontsDir(), file: payload?.file, trash }),
  );
  handle('qx:shorts:fonts:catalog', async () => {
    const { FONT_CATEGORIES, FONT_CATALOG } = await loadCatalog();
    const fonts = FONT_CATALOG.map(({ id, family, label, category, size, preset = null }) => {
      return { id, family, label, category, size, preset };
    });
    return { categories: FONT_CATEGORIES, fonts };
  });
  let fontStore: ReturnType<typeof createFontStore> | undefined;
  handle('qx:shorts:fonts:install', async (_event, payload) => {
    const { createFontStore } = await import('./font-store.ts');
    fontStore ??= createFontStore({ dir: getUserFontsDir(), fetchAsset, decodeWoff2 });
    return fontStore.install(String(payload?.id ?? ''));
  });
}
