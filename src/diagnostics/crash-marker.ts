import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { jsonOf } from '#server/http-call.ts';
import { readSmallFile } from '#server/small-files.ts';
import { asRecord } from '#shared/record.ts';
import { FEEDBACK_CRASH_HEADS, fitVersion, foldPlatform, isOneOf } from './feedback/formats.ts';

const CRASH_KINDS = ['uncaught', 'render-gone', 'gpu-gone'] as const;
export type CrashKind = (typeof CRASH_KINDS)[number];

/** Beside the diagnostic log. The next start offers to report it, and it holds nothing else than time and kind. */
const crashFileOf = (userData: string) => join(userData, 'logs', 'last-crash.json');

export interface CrashMarker {
  at: string;
  kind: CrashKind;
}

const CRASH_KIND_WORDS: Record<CrashKind, string> = {
  uncaught: '앱 안 오류',
  'render-gone': '화면이 갑자기 닫힘',
  'gpu-gone': '그림 처리가 갑자기 멈춤',
};

const CRASH_RELOAD_GAP_MS = 30_000;
const MAX_MARKER_BYTES = 4096;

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

/** Null without one, and for a file that is no marker. */
export function crashMarker(userData: string): CrashMarker | null {
  const bytes = readSmallFile(crashFileOf(userData));
  const { at, kind } = (bytes && bytes.length <= MAX_MARKER_BYTES && asRecord(jsonOf(bytes))) || {};
  const time = typeof at === 'string' && /^\d{4}-\d\d-\d\d(?:T|$)/.test(at) ? Date.parse(at) : Number.NaN;
  return isOneOf(CRASH_KINDS, kind) && !Number.isNaN(time)
    ? { at: new Date(time).toISOString(), kind }
    : null;
}

export function clearCrashMarker(userData: string): void {
  try {
    rmSync(crashFileOf(userData), { force: true });
  } catch {
    // Then the crash is told of once more.
  }
}

export function crashReportText(
  { at, kind }: CrashMarker,
  app: { appVersion: string; platform: string },
): string {
  const [closed, erred] = FEEDBACK_CRASH_HEADS;
  // The core lives on after an exception, so the application may not have closed.
  const what = `${kind === 'uncaught' ? erred : closed} ${CRASH_KIND_WORDS[kind]}(${kind})`;
  return [what, at, `앱 판 ${fitVersion(app.appVersion)}`, foldPlatform(app.platform)].join(' · ');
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

interface FirstPage {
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
