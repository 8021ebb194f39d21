import { FEED_ORIGIN, type FeedSource } from '#channel/watch/fetch-feed.ts';
import { createResolver } from '#channel/watch/handle-resolver.ts';
import { registerChannelWatchIpc } from '#channel/watch/watch-channels.ts';
import { createWatchLoop, WATCH_EVERY_MS } from '#channel/watch/watch-loop.ts';
import { NOTIFY_TITLE, noticeText } from '#channel/watch/watch-rules.ts';
import { createWatchStore, type WatchStore } from '#channel/watch/watch-store.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';

const CHANNEL_WATCH_START_DELAY_MS = 15_000;
const MIN_TEST_PERIOD_MS = 1000;

export interface ChannelWatch {
  store: WatchStore;
  feeds: FeedSource;
  pushChannelWatchState(): void;
}

/** Looks for new videos on the channels that the user follows. */
export function buildWatch(core: Core): Concern {
  const { slots, shell } = core;
  const testEveryMs = Number(core.env.QX_TEST_WATCH_EVERY_MS);
  const everyMs = testEveryMs >= MIN_TEST_PERIOD_MS ? testEveryMs : WATCH_EVERY_MS;
  const feeds = { fetchImpl: core.os.fetch, feedBase: core.env.QX_TEST_FEED_BASE || FEED_ORIGIN };
  const hasDrafts = core.brand.flavor === 'pomka';
  const store = createWatchStore(core.inUserData());

  function pushChannelWatchState(): void {
    store.publicState().then(
      (state) => {
        slots.autoDrafts.noteChannels(state.channels.some(({ autoDraft }) => autoDraft));
        core.push('qx:shorts:channel-watch:state', state);
      },
      () => {},
    );
  }

  const loop = createWatchLoop({
    ...feeds,
    store,
    everyMs,
    screen: () => slots.watchScreen,
    onChange: pushChannelWatchState,
    notify(alerts) {
      core.log('channel-watch', `new ${alerts.length}`);
      // Drafts start before the notice is shown, so that a failing notice doesn't prevent them.
      if (hasDrafts) void slots.autoDrafts.enqueueAutoDrafts(alerts);
      core.notifyIfAway(noticeText(slots.watchScreen?.notifyTitle ?? NOTIFY_TITLE, alerts[0]!));
    },
  });
  slots.channelWatch = { store, feeds, pushChannelWatchState };
  let firstCheck: NodeJS.Timeout | undefined;

  return {
    register: (frame) =>
      registerChannelWatchIpc(frame, {
        store,
        baseline: loop.baseline,
        resolve: createResolver(core.server),
        push: pushChannelWatchState,
        hasDrafts,
      }),
    start() {
      firstCheck = setTimeout(loop.start, Math.min(CHANNEL_WATCH_START_DELAY_MS, everyMs)).unref();
      shell.on('resume', loop.resume);
      shell.on('quit-refused', loop.start);
    },
    stop() {
      clearTimeout(firstCheck);
      loop.stop();
    },
    idle: store.idle,
  };
}
