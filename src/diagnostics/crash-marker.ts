import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

export const CRASH_KINDS = ['uncaught', 'render-gone', 'gpu-gone'] as const;
export type CrashKind = (typeof CRASH_KINDS)[number];

/** Beside the diagnostic log. The next start offers to report it, and it holds nothing else than time and kind. */
export const crashFileOf = (userData: string) => join(userData, 'logs', 'last-crash.json');

const CRASH_RELOAD_GAP_MS = 30_000;

/** Answers whether it was written. It never fails, since things are going wrong already. */
export function writeCrashMarker(userData: string, kind: CrashKind, at = Date.now()): boolean {
  try {
    const file = crashFileOf(userData);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, `${JSON.stringify({ at: new Date(at).toISOString(), kind })}\n`);
    return true;
  } catch {
    return false;
  }
}

/** Null for an end that was meant, and for children that look after themselves. */
export function crashKindFrom(
  source: 'render' | 'child',
  { reason, type }: { reason?: string; type?: string },
): CrashKind | null {
  if (!reason || reason === 'clean-exit') return null;
  if (source === 'render') return 'render-gone';
  return type === 'GPU' ? 'gpu-gone' : null;
}

/** A page that dies again at once would otherwise be loaded for ever. */
export function shouldReloadAfterCrash(lastReloadAt: number | null, now: number): boolean {
  return lastReloadAt === null || now - lastReloadAt > CRASH_RELOAD_GAP_MS;
}

/** Whether the application's own page is shown, and no notice, crash page or empty window. */
export function isMainUiUrl(url: string, devServerUrl: string): boolean {
  return (
    (devServerUrl !== '' && url.startsWith(devServerUrl)) ||
    /^file:\/\/.*\/ui\/index\.html(?:[?#].*)?$/.test(url)
  );
}

export interface FirstPage {
  /** The one reload of this run has been spent. */
  reloaded: boolean;
  hasWindow: boolean;
  uiLoaded: boolean;
  url: string;
}

/** A refused question of the system's keychain can leave the first page half loaded and white. */
export function shouldReloadAfterSealError({ reloaded, hasWindow, uiLoaded, url }: FirstPage): boolean {
  return !url.startsWith('data:') && !reloaded && hasWindow && !uiLoaded;
}
