import type { RequestFrame } from '#bridge/request-frame.ts';
import type { DiagLog } from './diagnostic-log.ts';

/** An error that the page throws with every frame must not fill the log within seconds. */
const REPORTS_PER_MINUTE = 20;
const MINUTE_MS = 60_000;
const MAX_TEXT = 2000;

export function registerDiagnosticChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  log: () => Pick<DiagLog, 'write'> | null,
  now: () => number = Date.now,
): void {
  let minuteBegan = 0;
  let reports = 0;

  handle('qx:shorts:diag:report', (_, payload) => {
    if (now() - minuteBegan >= MINUTE_MS) {
      minuteBegan = now();
      reports = 0;
    }
    reports += 1;
    if (reports > REPORTS_PER_MINUTE) return { ok: false, dropped: true };
    const textOf = (value: unknown) => String(value ?? '').slice(0, MAX_TEXT);
    log()?.write('renderer', textOf(payload?.message), textOf(payload?.stack));
    return { ok: true };
  });
}
