import type { RequestFrame } from '#bridge/request-frame.ts';
import { DOWNLOAD_PAGE_URL } from '#shared/brand.ts';
import type { AppActionAnswer, HelloView } from '../requests.ts';
import type { UpdaterController } from '../update/updater.ts';
import type { NoticesSeen } from './notices-seen.ts';

/** How many milliseconds to wait before quitting, so that the answer can reach the page. */
const QUIT_DELAY_MS = 50;

interface HelloServices {
  appHelloView(): HelloView;
  noticesSeen: Pick<NoticesSeen, 'add'>;
  updater: Pick<UpdaterController, 'getState' | 'forceUpdate'>;
  openExternal(url: string, where: string): Promise<boolean>;
  quit(): void;
}

export function registerHelloChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { appHelloView, noticesSeen, updater, openExternal, quit }: HelloServices,
): void {
  handle('qx:shorts:app:hello', appHelloView);
  handle('qx:shorts:notice:seen', (_, payload) => ({ ok: noticesSeen.add(payload?.id) }));

  const open = async (url: string | undefined, where: string) => ({
    ok: url !== undefined && (await openExternal(url, where).catch(() => false)),
  });

  async function update(): Promise<AppActionAnswer> {
    const { installStarted, supported, phase, installBlocked } = await updater.forceUpdate();
    return {
      ok: installStarted,
      auto: supported && phase !== 'disabled',
      phase,
      blocked: !installStarted && installBlocked,
    };
  }

  handle('qx:shorts:app:act', (_, payload) => {
    const { hello, busy } = appHelloView();
    const action = payload?.do;
    // The address is taken from the server's notice. The page only names the notice.
    if (action === 'notice-link')
      return open(hello?.notices.find(({ id }) => id === payload?.id)?.linkUrl, action);
    if (action === 'download') return open(DOWNLOAD_PAGE_URL, 'download-page');
    if (!hello?.mustUpdate) return { ok: false };
    if (action === 'update') {
      return busy ? { ok: false, auto: true, phase: updater.getState().phase, blocked: true } : update();
    }
    if (action === 'quit') setTimeout(quit, QUIT_DELAY_MS);
    return { ok: action === 'quit' };
  });
}
