/** One new video, as it is announced. */
export interface NewVideoRow {
  channelId: string;
  channelTitle: string;
  videoId: string;
  title: string;
  /** Empty for a video that was returned from the drafts. */
  publishedAt: string;
  /** The channel has automatic drafts switched on. */
  autoDraft?: true;
}

/** Lets an edition decide which new videos are announced, and when. */
export interface WatchScreen {
  /** The beginning of the notice's text in this edition. */
  notifyTitle?: string;
  /** Chooses the new videos that should be announced now. */
  sort(rows: NewVideoRow[]): Promise<NewVideoRow[]>;
  /** Returns videos that were held back at earlier checks and should be announced now. */
  recheck(): Promise<NewVideoRow[]>;
}

/** Everything that the page gets about watched channels. */
export interface ChannelWatchState {
  max: number;
  channels: { id: string; title: string; autoDraft?: true }[];
  pending: { videoId: string; title: string; channelTitle: string }[];
  /** The list's file was damaged during this run, and no channel has been added since. */
  broken?: true;
}

export type AddRefusal = 'invalid' | 'exists' | 'max' | 'login' | 'not_found' | 'limit' | 'failed';

type Changed = { ok: true; state: ChannelWatchState } | { ok: false };

export interface WatchRequests {
  'qx:shorts:channel-watch:get': () => ChannelWatchState;
  'qx:shorts:channel-watch:add': (
    payload: { input: string } | { id: string; title?: string },
  ) => { ok: true; state: ChannelWatchState } | { ok: false; reason: AddRefusal };
  'qx:shorts:channel-watch:remove': (payload: { id: string }) => Changed;
  'qx:shorts:channel-watch:seen': (payload: { videoId: string }) => { ok: true; url: string } | { ok: false };
  'qx:shorts:channel-watch:auto': (payload: { id: string; on: boolean }) => Changed;
}

export interface WatchPushes {
  'qx:shorts:channel-watch:state': ChannelWatchState;
}
