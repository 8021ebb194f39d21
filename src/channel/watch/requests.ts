/** One new video, as the watch passes it on. */
export interface NewVideoRow {
  channelId: string;
  channelTitle: string;
  videoId: string;
  title: string;
  /** Empty for a video that came back from the drafts. */
  publishedAt: string;
  /** Its channel has automatic drafts on. */
  autoDraft?: true;
}

/** An edition's say in which new videos are announced, and when. */
export interface WatchScreen {
  /** The first words of the edition's own notice. */
  notifyTitle?: string;
  /** Of new rows, those to announce now. */
  sort(rows: NewVideoRow[]): Promise<NewVideoRow[]>;
  /** Rows that were held back at earlier checks, and whose time has come. */
  recheck(): Promise<NewVideoRow[]>;
}

/** All that the page sees of the watch. */
export interface ChannelWatchState {
  max: number;
  channels: { id: string; title: string; autoDraft?: true }[];
  pending: { videoId: string; title: string; channelTitle: string }[];
  /** The list's file was found broken in this run, and no channel was added since. */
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
