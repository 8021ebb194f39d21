import { recommendTag } from '#ai/recommend/recommend-client.ts';
import { accountTag } from '#channel/drafts/account-day.ts';
import { createAutoDraft } from '#channel/drafts/auto-draft.ts';
import { registerAutoDraftIpc } from '#channel/drafts/draft-channels.ts';
import { type DraftConsent, isBusy, makeAutoDraftHandlers } from '#channel/drafts/draft-handlers.ts';
import { createDraftPublish, registerDraftPublishIpc } from '#channel/drafts/draft-publish.ts';
import { hasFallen } from '#channel/drafts/draft-rows.ts';
import { NOTIFY_FAILED, NOTIFY_READY } from '#channel/drafts/draft-rules.ts';
import { newestOnAuto } from '#channel/watch/check-feeds.ts';
import type { NewVideoRow } from '#channel/watch/requests.ts';
import { noticeText } from '#channel/watch/watch-rules.ts';
import { NEEDS } from '#server/consent/auth-meta.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';
import type { DraftBuilder } from '../../stores/job-board.ts';
import type { WindowDrafts } from '../../window/main-window.ts';

export interface AutoDrafts extends DraftBuilder, WindowDrafts {
  /** Called after each sign-in and sign-out. */
  accountChanged(): void;
  /** Starts drafts for the new videos of channels that have drafts switched on. Never rejects. */
  enqueueAutoDrafts(alerts: readonly NewVideoRow[]): Promise<void>;
  /** Receives whether any watched channel has drafts switched on. */
  noteChannels(areOn: boolean): void;
}

/** Lets the page make drafts of new videos automatically. Nothing is ever posted from here. Needs the watch. */
export function buildDrafts(core: Core): Concern {
  const { slots, account, downloadStops } = core;
  const watch = slots.channelWatch;
  const dir = core.inUserData();
  const store = createAutoDraft({ dir });
  const acctNow = () => accountTag(account.sessionUserId());
  const log = (message: string) => core.log('auto-draft', message);

  async function readConsent(): Promise<DraftConsent> {
    if (account.hasDevToken()) return 'ok';
    const meta = await account.consentRecords.read().catch(() => null);
    if (!meta) return 'unknown';
    return NEEDS.terms(meta) || NEEDS.adult(meta) ? 'blocked' : 'ok';
  }

  // These values are read in advance, because closing the window can't wait for an answer.
  let channelsOn = false;
  let consentOk = false;
  async function refreshConsent(): Promise<void> {
    consentOk = channelsOn && (await readConsent()) === 'ok';
  }

  function push(): void {
    store.stateOf(acctNow()).then(
      (state) => core.push('qx:shorts:auto-draft:state', state),
      () => {},
    );
  }

  /** Offers a video without a draft on the home screen, like any other new one. */
  async function leaveToUser(videos: readonly Omit<NewVideoRow, 'publishedAt'>[]): Promise<void> {
    for (const video of videos) await watch.store.addPending(video).catch(() => {});
    watch.pushChannelWatchState();
  }

  // Set when quitting begins. The page is still alive then and would start the next video only to lose it.
  let isQuitting = false;

  /** A video with a draft isn't offered any more. It may have been, when an earlier draft of it had failed. */
  const noteMade = ({ videoId }: Pick<NewVideoRow, 'videoId'>): void =>
    void watch.store.seen(videoId).then(watch.pushChannelWatchState, () => {});

  const handlers = makeAutoDraftHandlers({
    store,
    acctNow,
    readConsent,
    switchedOn: async () =>
      (await watch.store.read()).channels.flatMap(({ id, autoDraft }) => (autoDraft ? id : [])),
    push,
    latestVideo: () => newestOnAuto({ ...watch.feeds, store: watch.store }),
    busyNow: (exclude) =>
      isQuitting ||
      isBusy(
        core.jobBoard.snapshot().filter(({ projectId }) => projectId !== exclude),
        downloadStops.running().user,
      ),
    cancelWork(projectId) {
      downloadStops.stopAutomaticDownloads();
      slots.transcribeJobs.cancel(projectId);
      slots.recommendClient.cancel(recommendTag(projectId, false));
    },
    async onFell(rows) {
      await leaveToUser(rows);
      log(`fell ${rows.length} ${rows[0]!.reason}`);
      const unseen = rows.find(({ viewed }) => !viewed);
      if (unseen) core.notifyIfAway(noticeText(NOTIFY_FAILED, unseen));
    },
    onMade(row) {
      noteMade(row);
      log('made');
      core.notifyIfAway(noticeText(NOTIFY_READY, row));
    },
  });

  slots.sourceLibrary.sources.users.set('drafts', handlers.usedSources);
  slots.autoDrafts = {
    isQuiet: handlers.isQuiet,
    checkYield: handlers.checkYield,
    accountChanged() {
      handlers.checkAccount();
      push();
      void refreshConsent();
    },
    noteChannels(areOn) {
      channelsOn = areOn;
      void refreshConsent();
    },
    areOn() {
      void refreshConsent();
      return channelsOn && consentOk && acctNow() !== null;
    },
    async enqueueAutoDrafts(alerts) {
      // The newest videos come first, so the daily limit leaves out the oldest.
      const videos = alerts.filter(({ autoDraft }) => autoDraft);
      if (videos.length === 0) return;
      const acct = acctNow();
      if (acct) await store.enqueue(videos, acct).then(push, () => leaveToUser(videos));
      else await leaveToUser(videos);
    },
  };

  return {
    register(frame) {
      // This runs before any page can start a draft.
      void store
        .recover(async (id) => (await slots.projectStore.load({ id })).ok)
        .catch(() => [])
        .then((rows) => {
          for (const row of rows) if (!hasFallen(row)) noteMade(row);
          return leaveToUser(rows.filter(hasFallen));
        })
        .then(push);
      const { startAutomatic } = downloadStops;
      registerAutoDraftIpc(frame, { store, handlers, acctNow, startAutomatic, push, log });
      registerDraftPublishIpc(frame, createDraftPublish({ dir }), acctNow);
    },
    start() {
      core.shell.on('quit-refused', () => {
        isQuitting = false;
      });
    },
    stop() {
      isQuitting = true;
      handlers.stopWork();
    },
    idle: handlers.idle,
  };
}
