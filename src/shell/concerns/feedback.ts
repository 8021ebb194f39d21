import { existsSync } from 'node:fs';
import { homedir, hostname } from 'node:os';
import { registerDiagnosticChannels } from '#diagnostics/diagnostic-channels.ts';
import { registerFeedbackChannels } from '#diagnostics/feedback/feedback-channels.ts';
import { createFeedbackClient } from '#diagnostics/feedback/feedback-client.ts';
import { createInquiryKey } from '#diagnostics/feedback/inquiry-key.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { MAX_URL_LENGTH } from '../external-url.ts';
import { MOVED_SESSION, markSignedIn, readMovedMarker } from '../userdata/move-user-data.ts';
import { userDataNoteKind } from '../userdata/user-data-plan.ts';

/** Sends the user's messages, ratings and crash reports to the makers, together with the log. */
export function buildFeedback(core: Core): Concern {
  const { os, account, startup, inUserData } = core;
  const diagLog = core.slots.diagLog!;
  const userDataDir = inUserData();
  const shared = {
    feedbackClient: createFeedbackClient(
      core.server,
      createInquiryKey({ filePath: inUserData('inquiry-key') }),
    ),
    diagLog,
    appVersion: core.appVersion,
    home: homedir(),
    host: hostname(),
  };

  function userDataNote() {
    const signedIn = account.authStore.load() !== null;
    if (signedIn) markSignedIn(userDataDir);
    const sessionAside = existsSync(inUserData(MOVED_SESSION));
    return userDataNoteKind({
      startup,
      marker: readMovedMarker(userDataDir),
      now: Date.now(),
      signedIn,
      sessionAside,
    });
  }

  return {
    register(frame) {
      registerDiagnosticChannels(frame, {
        ...shared,
        userDataDir,
        userDataNote,
        writeClipboard: (text) => os.writeClipboard(text),
        openOldUserData: async () => 'notice' in startup && (await os.openPath(startup.from)) === '',
      });
      registerFeedbackChannels(frame, {
        ...shared,
        isSignedIn: () => account.publicAuthState().signedIn,
        isSmokeTest: Boolean(core.args.smokeOutputDir),
        maxUrlLength: MAX_URL_LENGTH,
        openExternal: core.openExternal,
      });
    },
  };
}
