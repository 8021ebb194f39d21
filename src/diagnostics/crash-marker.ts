import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { rmSync } from '#kit/patient-files.ts';
import { jsonOf } from '#server/http-call.ts';
import { readSmallFile } from '#server/small-files.ts';
import { asRecord } from '#shared/record.ts';
import { FEEDBACK_CRASH_HEADS, fitVersion, foldPlatform, isOneOf } from './feedback/formats.ts';

const CRASH_KINDS = ['uncaught', 'render-gone', 'gpu-gone'] as const;
type CrashKind = (typeof CRASH_KINDS)[number];

/**
 * The file that records a crash, beside the diagnostic log. It contains only the time and kind of the crash, and the
 * next start offers to report it.
 */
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

/** Records a crash. Returns whether that succeeded. It never throws, because an error is already being handled. */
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

/** The recorded crash; null when there is none or the file is invalid. */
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
    // If the file can't be deleted, the crash is reported once more at the next start.
  }
}

export function crashReportText(
  { at, kind }: CrashMarker,
  app: { appVersion: string; platform: string },
): string {
  const [closed, erred] = FEEDBACK_CRASH_HEADS;
  // The core continues to run after an exception, so the text mustn't always say that the application closed.
  const what = `${kind === 'uncaught' ? erred : closed} ${CRASH_KIND_WORDS[kind]}(${kind})`;
  return [what, at, `앱 판 ${fitVersion(app.appVersion)}`, foldPlatform(app.platform)].join(' · ');
}

/**
 * Whether to reload the page after a crash. A page that crashes again immediately isn't reloaded, since that would
 * never end.
 */
export function shouldReloadAfterCrash(lastReloadAt: number | null, now: number): boolean {
  return lastReloadAt === null || now - lastReloadAt > CRASH_RELOAD_GAP_MS;
}

/** Whether the window shows the application's own page, not a notice, an error page or nothing. */
export function isMainUiUrl(url: string, devServerUrl: string): boolean {
  return (
    (devServerUrl !== '' && url.startsWith(devServerUrl)) ||
    /^file:\/\/.*\/ui\/index\.html(?:[?#].*)?$/.test(url)
  );
}

interface FirstPage {
  /** The page was already reloaded once in this run, and no second time is allowed. */
  reloaded: boolean;
  hasWindow: boolean;
  uiLoaded: boolean;
  url: string;
}

/**
 * Whether to reload the first page. It can stay white when the user refuses the system's question about the password
 * store.
 */
export function shouldReloadAfterSealError({ reloaded, hasWindow, uiLoaded, url }: FirstPage): boolean {
  return !url.startsWith('data:') && !reloaded && hasWindow && !uiLoaded;
}
