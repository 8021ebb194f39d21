import type { RequestFrame } from '#bridge/request-frame.ts';
import { failed } from '#shared/answer.ts';
import { type CrashMarker, clearCrashMarker, crashMarker, crashReportText } from './crash-marker.ts';
import { lineCount } from './diagnostic-log.ts';
import { type FeedbackServices, outcomeOf } from './feedback/feedback-channels.ts';
import { foldPlatform } from './feedback/formats.ts';
import type { UserDataNote } from './requests.ts';
import { scrubDiag } from './scrub/scrub-diag.ts';

/** Limits the log, because a page can throw an error in every frame. */
const REPORTS_PER_MINUTE = 20;
const MINUTE_MS = 60_000;
const MAX_TEXT = 2000;

interface DiagnosticServices extends FeedbackServices {
  userDataDir: string;
  writeClipboard(text: string): void;
  userDataNote(): UserDataNote;
  /** Opens the old data folder that the core found at the start. The page can't choose another one. */
  openOldUserData(): Promise<boolean>;
}

export function registerDiagnosticChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: DiagnosticServices,
): void {
  const { diagLog, feedbackClient, userDataDir, appVersion, home, now = Date.now } = services;
  /** The last crash. Its file has been deleted, so it is kept here until it is reported. */
  let heldCrash: CrashMarker | null = null;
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
    diagLog.write('renderer', textOf(payload?.message), textOf(payload?.stack));
    return { ok: true };
  });

  handle('qx:shorts:diag:tail', async () => ({ ok: true, text: await diagLog.tail() }));
  handle('qx:shorts:diag:copy', async () => {
    const text = await diagLog.tail();
    services.writeClipboard(text);
    return { ok: true, lines: lineCount(text) };
  });

  handle('qx:shorts:diag:last-crash', () => {
    const crash = crashMarker(userDataDir);
    clearCrashMarker(userDataDir);
    heldCrash = crash ?? heldCrash;
    return { ok: true, crash };
  });
  handle('qx:shorts:diag:send-crash', async () => {
    const crash = heldCrash;
    if (!crash) return failed('invalid');
    const platform = foldPlatform(process.platform);
    const text = scrubDiag(crashReportText(crash, { appVersion, platform }), { home });
    const answer = await feedbackClient.send(
      { kind: 'crash', text, appVersion, platform },
      { anonymous: true },
    );
    diagLog.write('feedback', `crash ${crash.kind} -> ${outcomeOf(answer)}`);
    if (answer.ok && heldCrash === crash) heldCrash = null;
    return answer;
  });

  handle('qx:shorts:diag:user-data-note', () => ({ ok: true, note: services.userDataNote() }));
  handle('qx:shorts:diag:open-old-user-data', async () => ({
    ok: await services.openOldUserData().catch(() => false),
  }));
}
