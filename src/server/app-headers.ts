import type { Os } from '#platform/types.ts';
import { currentFlavor, isChurch } from '#shared/edition.ts';
import { webUrlOf } from '#shared/web-url.ts';
import { isVersion } from './version-text.ts';

/** What every request to the own server tells about the application, and the only place where it is put together. */
const VERSION_HEADER = 'x-pomka-version';
const PLATFORM_HEADER = 'x-pomka-platform';
const FLAVOR_HEADER = 'x-pomka-flavor';

const OWN_HEADERS = [VERSION_HEADER, PLATFORM_HEADER, FLAVOR_HEADER];

type HeaderRecord = Record<string, string>;

/** The server knows two: whatever is not Windows asks like a Mac. */
export function platformOf(value: string = process.platform): 'mac' | 'win' {
  return value === 'win32' || value === 'win' ? 'win' : 'mac';
}

let version = '';
let platform = platformOf();

/** Called once, before the first request. Without a valid version the server takes the caller for an old build. */
export function configureAppHeaders(versionText: unknown, systemPlatform?: string): HeaderRecord {
  version = isVersion(versionText) ? versionText : '';
  platform = platformOf(systemPlatform);
  return appHeaders();
}

export function appHeaders(): HeaderRecord {
  return {
    ...(version && { [VERSION_HEADER]: version }),
    [PLATFORM_HEADER]: platform,
    ...(isChurch() && { [FLAVOR_HEADER]: currentFlavor() }),
  };
}

/** Nobody but the application itself sets its headers. */
function withAppRequestHeaders(headers: HeaderRecord): HeaderRecord {
  const others = Object.entries(headers).filter(([name]) => !OWN_HEADERS.includes(name.toLowerCase()));
  return { ...Object.fromEntries(others), ...appHeaders() };
}

export function withAppHeaders(options: RequestInit = {}): RequestInit & { headers: HeaderRecord } {
  const { headers = {} } = options;
  const plain =
    Symbol.iterator in headers ? Object.fromEntries(headers as Iterable<[string, string]>) : headers;
  return { ...options, headers: withAppRequestHeaders(plain as HeaderRecord) };
}

/** Without a server address no URL is the server's. */
export function isOurServerUrl(url: string, serverBaseUrl: string): boolean {
  const base = serverBaseUrl.replace(/\/$/, '');
  return base !== '' && url.startsWith(`${base}/`);
}

/** The server refuses a version that is too old with this status. */
const UPDATE_REQUIRED = 426;

/** Hears of such a refusal, whoever asked. The answer goes on to the caller as it came. */
export function watchUpdateRequired(
  request: typeof fetch,
  isServerUrl: (url: string) => boolean,
  onUpdateRequired: () => void,
): typeof fetch {
  return async (input, init) => {
    const response = await request(input, init);
    if (response.status === UPDATE_REQUIRED) {
      try {
        if (isServerUrl(input instanceof Request ? input.url : String(input))) onUpdateRequired();
      } catch (error) {
        console.error('nobody could be told that an update is required', error);
      }
    }
    return response;
  };
}

/** The same headers and the same watch for what the windows themselves ask of the own server. */
export function attachAppHeadersToRenderer(
  hook: Os['hook'],
  serverBaseUrl: string,
  onUpdateRequired: () => void,
): void {
  const base = webUrlOf(serverBaseUrl);
  if (!base) return;
  hook(base.protocol.slice(0, -1), base.hostname, {
    port: base.port,
    headers: (url, headers) =>
      isOurServerUrl(url, serverBaseUrl) ? withAppRequestHeaders(headers) : headers,
    status(url, code) {
      if (code === UPDATE_REQUIRED && isOurServerUrl(url, serverBaseUrl)) onUpdateRequired();
    },
  });
}
