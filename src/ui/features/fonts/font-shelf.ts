// All fonts known to the page: the user's own, the catalogue and the recently used ones. All pickers share this store.
import { useEffect } from 'react';
import type { FontOffer } from '#media/fonts/requests.ts';
import type { UserFont } from '#media/user-fonts.ts';
import { same } from '#shared/project/checks/fields.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { errorText } from '#ui/kit/words/ko-reasons.ts';
import { FONT_TEXTS } from './ko-fonts.ts';

const RECENT_KEY = 'qx.recent-fonts';
const MAX_RECENT = 3;

interface FontShelf {
  /** Null until it is read. */
  mine: readonly UserFont[] | null;
  catalog: FontOffer | null;
  recent: readonly string[];
  /**
   * Fonts for translations that were loaded in this session, by id. Pickers don't show them, but the stage needs them.
   */
  translationFonts: readonly string[];
  installingId: string | null;
}

function readRecent(): string[] {
  const kept = readKept(RECENT_KEY);
  return Array.isArray(kept) ? kept.filter((value) => typeof value === 'string') : [];
}

export const fontShelf = createStore<FontShelf>({
  mine: null,
  catalog: null,
  recent: readRecent(),
  translationFonts: [],
  installingId: null,
});

const bridge = () => globalThis.qxDesktop?.shorts.fonts;

/** Call this after adding or removing fonts, to update pickers and stage. When loading fails, the old list stays. */
export async function reloadUserFonts(): Promise<void> {
  const mine = await bridge()
    ?.list()
    .catch(() => null);
  if (mine && !same(mine, fontShelf.get().mine)) fontShelf.set({ mine });
}

async function loadCatalog(): Promise<void> {
  if (fontShelf.get().catalog) return;
  fontShelf.set({
    catalog:
      (await bridge()
        ?.catalog()
        .catch(() => null)) ?? null,
  });
}

export function useFontShelf(): FontShelf {
  useEffect(() => void Promise.all([reloadUserFonts(), loadCatalog()]), []);
  return useStore(fontShelf, (shelf) => shelf);
}

export function rememberFont(value: string): void {
  const recent = [...new Set([value, ...fontShelf.get().recent])].slice(0, MAX_RECENT);
  fontShelf.set({ recent });
  writeKept(RECENT_KEY, recent);
}

export const isInstalled = (family: string) =>
  fontShelf.get().mine?.some((font) => font.family === family) ?? false;

/** Returns the font's family, or an error message. */
export async function installFont(id: string): Promise<{ family: string } | { failure: string }> {
  fontShelf.set({ installingId: id });
  try {
    const answer = await bridge()?.install({ id });
    if (!answer?.ok)
      return { failure: answer?.reason === 'bad-font' ? FONT_TEXTS.badFont : FONT_TEXTS.offline };
    await reloadUserFonts();
    return { family: answer.family };
  } catch (error) {
    return { failure: errorText(error) ?? FONT_TEXTS.failed };
  } finally {
    if (fontShelf.get().installingId === id) fontShelf.set({ installingId: null });
  }
}
