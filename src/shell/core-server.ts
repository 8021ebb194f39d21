import { join } from 'node:path';
import type { Os, Shell } from '#platform/types.ts';
import { createAccount } from '#server/account/account.ts';
import { createUsageLog } from '#server/account/usage-log.ts';
import { isOurServerUrl, watchUpdateRequired } from '#server/app-headers.ts';
import { createAgeWatch } from '#server/consent/age-watch.ts';
import { createAskBroker } from '#server/consent/ask-broker.ts';
import { createConsentGate } from '#server/consent/consent-gate.ts';
import { createArriving } from '#server/orders/arriving.ts';
import { createLedger, withLedger } from '#server/orders/ledger.ts';
import { listUses } from '#server/orders/list-uses.ts';
import { createOrderStore } from '#server/orders/order-store.ts';
import { createOwnServer } from '#server/own-server.ts';
import type { Variables } from '#shared/variables.ts';
import type { RuntimeConfig } from './start/runtime-config.ts';

interface CoreServerOptions {
  shell: Pick<Shell, 'isPackaged' | 'getPath'>;
  secrets: Os['secrets'];
  config: RuntimeConfig;
  env: Variables;
  onSealError(line: string): void;
  onUpdateRequired(): void;
}

/**
 * Creates the connection to our server, together with the sign-in and the consent gate. This happens before any concern
 * is built, so that no client can exist without the gate.
 */
export function createCoreServer({
  shell,
  secrets,
  config,
  env,
  onSealError,
  onUpdateRequired,
}: CoreServerOptions) {
  const { serverBaseUrl } = config;
  const userDataDir = shell.getPath('userData');
  const account = createAccount({
    userDataDir,
    authUrl: config.supabaseUrl,
    publishableKey: config.supabaseAnonKey,
    isPackaged: shell.isPackaged,
    serverBaseUrl,
    env,
    secrets,
    onSealError,
  });
  const isServerUrl = (url: string) => isOurServerUrl(url, serverBaseUrl);
  const ageWatch = createAgeWatch(isServerUrl);
  const askBroker = createAskBroker();
  const ownServer = createOwnServer({
    baseUrl: serverBaseUrl,
    getAccessToken: account.currentAccessToken,
    fetchImpl: watchUpdateRequired(ageWatch.wrapFetch(fetch), isServerUrl, onUpdateRequired),
  });
  const usageLog = createUsageLog(join(userDataDir, 'usage-log.jsonl'), { account: account.sessionUserId });
  const orderedTexts = createArriving(() => ledger.fetchTexts(ownServer.call));
  const ledger = createLedger({
    store: createOrderStore(join(userDataDir, 'orders')),
    account: account.sessionUserId,
    onLostText: orderedTexts.fetchLater,
    onAnswered: listUses(usageLog, ownServer),
  });
  return {
    /** In a development run that gets outside files from its own server, the address of that server. */
    devFilesUrl: () =>
      env.QX_DEV_STOCK_FILES === '1' && account.hasDevToken() ? serverBaseUrl.replace(/\/$/, '') : null,
    account,
    askBroker,
    consentGate: createConsentGate({ records: account.consentRecords, ask: askBroker.ask, ageWatch }),
    ledger,
    orderedTexts,
    usageLog,
    server: withLedger(ownServer, ledger),
  };
}
