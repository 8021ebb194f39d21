import type { RequestFrame } from '#bridge/request-frame.ts';
import { watchLink } from '#projects/youtube-link.ts';
import { CHANNEL_TITLE_MAX, isVideoId } from '../fetched-fields.ts';
import type { Resolved } from './handle-resolver.ts';
import type { WatchLoop } from './watch-loop.ts';
import { cleanText, isChannelId, parseWatchInput, WATCH_MAX } from './watch-rules.ts';
import type { WatchStore } from './watch-store.ts';

interface WatchServices {
  store: WatchStore;
  /** Reads a new channel for the first time. It also sends the new state to the page. */
  baseline: WatchLoop['baseline'];
  resolve(handle: string): Promise<Resolved>;
  push(): void;
  /** False in the church edition, which makes no drafts. */
  hasDrafts: boolean;
}

const INVALID = { ok: false, reason: 'invalid' } as const;

export function registerChannelWatchIpc(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { store, baseline, resolve, push, hasDrafts }: WatchServices,
): void {
  async function channelOf({ id, title, input }: { id?: unknown; title?: unknown; input?: unknown }) {
    const known = (own: string, name = '') => ({ ok: true as const, channel: { id: own, title: name } });
    if (typeof id === 'string')
      return isChannelId(id) ? known(id, cleanText(title, CHANNEL_TITLE_MAX)) : INVALID;
    const typed = parseWatchInput(input);
    if (!typed) return INVALID;
    if (typed.kind === 'id') return known(typed.value);
    // Checked before the server is asked, because the server counts every request.
    const isFull = (await store.read()).channels.length >= WATCH_MAX;
    return isFull ? ({ ok: false, reason: 'max' } as const) : resolve(typed.value);
  }

  async function changed() {
    push();
    return { ok: true as const, state: await store.publicState() };
  }

  handle('qx:shorts:channel-watch:get', () => store.publicState());

  handle('qx:shorts:channel-watch:add', async (_event, payload) => {
    const found = await channelOf(payload ?? {});
    if (!found.ok) return found;
    const reason = await store.add(found.channel, Date.now());
    if (reason) return { ok: false, reason };
    await baseline(found.channel.id);
    return { ok: true, state: await store.publicState() };
  });

  handle('qx:shorts:channel-watch:remove', async (_event, payload) => {
    if (!isChannelId(payload?.id)) return { ok: false };
    await store.remove(payload.id);
    return changed();
  });

  handle('qx:shorts:channel-watch:seen', async (_event, payload) => {
    const videoId = payload?.videoId;
    if (!isVideoId(videoId)) return { ok: false };
    const wasPending = await store.seen(videoId);
    push();
    return wasPending ? { ok: true, url: watchLink(videoId) } : { ok: false };
  });

  handle('qx:shorts:channel-watch:auto', async (_event, payload) => {
    const { id, on } = payload ?? {};
    const isSet = hasDrafts && isChannelId(id) && typeof on === 'boolean' && (await store.setAuto(id, on));
    return isSet ? changed() : { ok: false };
  });
}
