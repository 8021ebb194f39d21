/**
 * Handles the link `SCHEME://open?sermon=ID`. It remembers a sermon for the first step of the next video and brings the
 * window forward. The current screen never changes, so that the user's work stays open.
 */
import type { RegisterHandle } from '#bridge/contract.ts';
import type { Shell } from '#platform/types.ts';
import { isUuid } from './server/records.ts';

/** Returns null for any other link. */
function parseChurchDeepLink(url: string, scheme: string): { sermonId?: string } | null {
  const start = `${scheme}://`;
  if (url.slice(0, start.length).toLowerCase() !== start.toLowerCase()) return null;
  const link = /^open\/?(?:\?([^#]*))?(?:#|$)/.exec(url.slice(start.length));
  if (!link) return null;
  const [id, ...others] = new URLSearchParams(link[1]).getAll('sermon');
  return isUuid(id) && others.length === 0 ? { sermonId: id.toLowerCase() } : {};
}

interface ReceiverOptions {
  app: Pick<Shell, 'on'>;
  scheme: string;
  registerHandle: RegisterHandle;
  /** Returns false while the application starts or quits, and in a run without a window. */
  canShowWindow(): boolean;
  showWindow(): void;
}

export function installDeepLinkReceiver({
  app,
  scheme,
  registerHandle,
  canShowWindow,
  showWindow,
}: ReceiverOptions): void {
  let pending: string | null = null;
  registerHandle('church:pending-sermon', () => {
    const id = pending;
    pending = null;
    return id;
  });
  app.on('open-url', (url) => {
    const link = parseChurchDeepLink(url, scheme);
    if (!link) return;
    pending = link.sermonId ?? pending;
    if (canShowWindow()) showWindow();
  });
}
