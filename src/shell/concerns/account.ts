import { registerAccountChannels } from '#server/account/account-channels.ts';
import { createAccountClient } from '#server/account/account-client.ts';
import { createLoginRunner } from '#server/account/login-runner.ts';
import { registerConsentChannels } from '#server/consent/consent-channels.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { markSignedIn, markSignedOut } from '../userdata/move-user-data.ts';

/** Handles signing in and out, the user's consents, and deleting the account. */
export function buildAccount(core: Core): Concern {
  const { account, usageLog, orderedTexts, slots } = core;
  const { authClient, authStore } = account;
  const loginRunner = createLoginRunner({
    authClient,
    productName: core.brand.productName,
    openInBrowser: (url) => core.openExternal(url, 'login', { throwOnBlock: true }),
    saveSession(session) {
      // A session that can't be encrypted is still kept until the application quits.
      authStore.save(session);
      return authStore.load()?.accessToken === session.accessToken;
    },
    focusApp: core.mainWindow.show,
    log: (code) => core.log('auth', `callback ${code}`),
  });

  return {
    register(frame) {
      registerConsentChannels(frame, account.consentRecords, core.askBroker);
      registerAccountChannels(frame, {
        account,
        accountClient: createAccountClient(core.server),
        loginRunner,
        usageLog,
        onSignedIn() {
          markSignedIn(core.inUserData());
          void slots.appHello.signedIn();
          orderedTexts.fetchLater();
          slots.autoDrafts.accountChanged();
        },
        onSignedOut() {
          markSignedOut(core.inUserData());
          slots.autoDrafts.accountChanged();
        },
      });
    },
    start: () => orderedTexts.fetchLater(),
    stop() {
      loginRunner.cancel();
      orderedTexts.stopAll();
    },
    idle: usageLog.idle,
    end: core.ledger.noteQuit,
  };
}
