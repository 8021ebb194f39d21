import type { Os } from '#platform/types.ts';
import { type BlockCode, externalUrlVerdict } from './external-url.ts';

interface ExternalOpenerOptions {
  openExternal(url: string): Promise<void>;
  /** Called for every refused address, but never receives the address itself. */
  log(where: string, code: BlockCode): void;
}

export type OpenExternal = ReturnType<typeof createExternalOpener>;

/**
 * The only way to open the system's browser or mail program. Returns false for an address that isn't allowed, or throws
 * for callers that need the reason. Always throws when the system refuses.
 */
export function createExternalOpener({ openExternal, log }: ExternalOpenerOptions) {
  return async (value: unknown, where = 'unknown', { throwOnBlock = false } = {}): Promise<boolean> => {
    const verdict = externalUrlVerdict(value);
    if (!verdict.ok) {
      log(where, verdict.code);
      if (throwOnBlock) throw new Error(`external-url-blocked:${verdict.code}`);
      return false;
    }
    await openExternal(verdict.url);
    return true;
  };
}

/**
 * Rejects addresses that never resolve. The maker's own pages have such addresses until there is a website, and a browser
 * would show its error page for them.
 */
export function withRealHosts(openExternal: Os['openExternal']): Os['openExternal'] {
  return async (url) => {
    if (new URL(url).hostname.endsWith('.invalid')) throw new Error('This page does not exist yet');
    await openExternal(url);
  };
}
