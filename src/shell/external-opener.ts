import { type BlockCode, externalUrlVerdict } from './external-url.ts';

interface ExternalOpenerOptions {
  openExternal(url: string): Promise<void>;
  /** Hears of every refusal, but never of the address. */
  log(where: string, code: BlockCode): void;
}

export type OpenExternal = ReturnType<typeof createExternalOpener>;

/**
 * The application's only way out to the system's browser and mail program. Answers false for an address that may
 * not leave, or throws for callers that have to know; what the system refuses always throws.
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
