import type { Os, Shell } from '#platform/types.ts';
import { createAccount } from '#server/account/account.ts';
import { isOurServerUrl, watchUpdateRequired } from '#server/app-headers.ts';
import { createAgeWatch } from '#server/consent/age-watch.ts';
import { createAskBroker } from '#server/consent/ask-broker.ts';
import { createConsentGate } from '#server/consent/consent-gate.ts';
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
 * The way to the own server, with the sign-in and the consent gate. They are made together and before every concern,
 * so that there is never a client without a gate in front of it.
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
  const account = createAccount({
    userDataDir: shell.getPath('userData'),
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
  return {
    account,
    askBroker,
    consentGate: createConsentGate({ records: account.consentRecords, ask: askBroker.ask, ageWatch }),
    server: createOwnServer({
      baseUrl: serverBaseUrl,
      getAccessToken: account.currentAccessToken,
      fetchImpl: watchUpdateRequired(ageWatch.wrapFetch(fetch), isServerUrl, onUpdateRequired),
    }),
  };
}
