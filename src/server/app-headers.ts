import type { Os } from '#platform/types.ts';
import { currentFlavor, isChurch } from '#shared/edition.ts';
import { webUrlOf } from '#shared/web-url.ts';
import { isVersion } from './version-text.ts';

/** The headers with which every request to the server describes the application. They are set only here. */
const VERSION_HEADER = 'x-pomka-version';
const PLATFORM_HEADER = 'x-pomka-platform';
const FLAVOR_HEADER = 'x-pomka-flavor';

const OWN_HEADERS = [VERSION_HEADER, PLATFORM_HEADER, FLAVOR_HEADER];

type HeaderRecord = Record<string, string>;

/** The platform in the words of the server, which knows only two. Everything except Windows counts as a Mac. */
export function platformOf(value: string = process.platform): 'mac' | 'win' {
  return value === 'win32' || value === 'win' ? 'win' : 'mac';
}

let version = '';
let platform = platformOf();

/**
 * Sets the headers. Must be called once before the first request. Without a valid version, the server assumes an old
 * application.
 */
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

/** Adds the headers, and replaces any with the same names. */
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

/** Whether the address belongs to the server. Always false when no server is set. */
export function isOurServerUrl(url: string, serverBaseUrl: string): boolean {
  const base = serverBaseUrl.replace(/\/$/, '');
  return base !== '' && url.startsWith(`${base}/`);
}

/** The HTTP status with which the server refuses outdated versions. */
const UPDATE_REQUIRED = 426;

/**
 * Calls `onUpdateRequired` when the server refuses the version in any request. The caller gets the answer unchanged.
 */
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

/**
 * Adds the headers to requests that the windows themselves send to the server, and watches their answers in the same
 * way.
 */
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
