import { join } from 'node:path';
import { createJsonStore } from '#kit/json-store.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { CHANNEL_TITLE_MAX, isVideoId } from '../fetched-fields.ts';
import type { ChannelWatchState, NewVideoRow } from './requests.ts';
import {
  ALERTS_MAX,
  cleanText,
  firstOfEach,
  isChannelId,
  isTimeText,
  TITLE_MAX,
  WATCH_MAX,
} from './watch-rules.ts';

export interface WatchedChannel {
  id: string;
  title: string;
  /** The newest known video. Null before the channel's first check; empty when its feed had no videos. */
  lastSeenId: string | null;
  lastSeenAt: string;
  addedAt: string;
  autoDraft?: true;
}

export interface WatchState {
  channels: WatchedChannel[];
  /** The new videos on the home screen, newest first. */
  pending: NewVideoRow[];
  /** When the last complete check started; 0 for never. */
  checkedAt: number;
}

const timeOrNone = (value: unknown) => (isTimeText(value) ? value : '');

function channelOf(value: unknown): WatchedChannel | [] {
  const { id, title, lastSeenId, lastSeenAt, addedAt, autoDraft } = asRecord(value) ?? {};
  if (!isChannelId(id)) return [];
  return {
    id,
    title: cleanText(title, CHANNEL_TITLE_MAX),
    // If the id is damaged, the channel counts as never checked, so that its old videos aren't announced.
    lastSeenId: lastSeenId === '' || isVideoId(lastSeenId) ? lastSeenId : null,
    lastSeenAt: timeOrNone(lastSeenAt),
    addedAt: timeOrNone(addedAt),
    ...(autoDraft === true && { autoDraft }),
  };
}

function pendingOf(value: unknown): NewVideoRow | [] {
  const { channelId, channelTitle, videoId, title, publishedAt } = asRecord(value) ?? {};
  if (!isChannelId(channelId) || !isVideoId(videoId)) return [];
  return {
    channelId,
    channelTitle: cleanText(channelTitle, CHANNEL_TITLE_MAX),
    videoId,
    title: cleanText(title, TITLE_MAX),
    publishedAt: timeOrNone(publishedAt),
  };
}

function normalized({ channels, pending, checkedAt }: { [Key in keyof WatchState]?: unknown }): WatchState {
  return {
    channels: firstOfEach(listOf(channels).flatMap(channelOf), ({ id }) => id).slice(0, WATCH_MAX),
    pending: firstOfEach(listOf(pending).flatMap(pendingOf), ({ videoId }) => videoId).slice(0, ALERTS_MAX),
    checkedAt: typeof checkedAt === 'number' && Number.isFinite(checkedAt) && checkedAt > 0 ? checkedAt : 0,
  };
}

/** Whether a video can be added to the home screen: its channel is still watched, and it isn't there yet. */
export const mayBePending = ({ channels, pending }: WatchState, row: NewVideoRow): boolean =>
  channels.some(({ id }) => id === row.channelId) && !pending.some(({ videoId }) => videoId === row.videoId);

export type WatchStore = ReturnType<typeof createWatchStore>;

/** All functions reject when the file exists but can't be read. */
export function createWatchStore(dir: string) {
  const file = createJsonStore<WatchState>({
    filePath: join(dir, 'channel-watch.json'),
    parse: normalized,
    empty: () => normalized({}),
    toJson: normalized,
  });
  let wasBroken = false;

  async function read(): Promise<WatchState> {
    await file.idle();
    const { state, corrupt } = await file.read();
    wasBroken ||= corrupt;
    return state;
  }

  /** Changes the state. `change` modifies the given state, and the file is written only if something is different. */
  const update = <Answer>(change: (state: WatchState) => Answer): Promise<Answer> =>
    file.change((state) => {
      const before = JSON.stringify(state);
      const answer = change(state);
      return JSON.stringify(state) === before ? { answer } : { answer, state };
    });

  return {
    read,
    update,
    idle: file.idle,

    async publicState(): Promise<ChannelWatchState> {
      const { channels, pending } = await read();
      return {
        channels: channels.map(({ id, title, autoDraft }) => ({
          id,
          title,
          ...(autoDraft && { autoDraft }),
        })),
        pending: pending.map(({ videoId, title, channelTitle }) => ({ videoId, title, channelTitle })),
        max: WATCH_MAX,
        ...(wasBroken && { broken: true }),
      };
    },

    /** Adds a channel. Returns the reason for a refusal, or null. */
    async add({ id, title }: { id: string; title: string }, nowMs: number) {
      const refusal = await update(({ channels }) => {
        if (channels.some((channel) => channel.id === id)) return 'exists' as const;
        if (channels.length >= WATCH_MAX) return 'max' as const;
        channels.push({
          id,
          title,
          lastSeenId: null,
          lastSeenAt: '',
          addedAt: new Date(nowMs).toISOString(),
        });
        return null;
      });
      wasBroken = false;
      return refusal;
    },

    remove: (id: string) =>
      update((state) => {
        state.channels = state.channels.filter((channel) => channel.id !== id);
        state.pending = state.pending.filter(({ channelId }) => channelId !== id);
      }),

    /** Removes a video from the home screen. Returns whether it was there. */
    seen: (videoId: string) =>
      update(({ pending }) => {
        const at = pending.findIndex((row) => row.videoId === videoId);
        if (at >= 0) pending.splice(at, 1);
        return at >= 0;
      }),

    /** Switches automatic drafts for a channel on or off. Returns whether the channel is watched. */
    setAuto: (id: string, on: boolean) =>
      update(({ channels }) => {
        const channel = channels.find((each) => each.id === id);
        if (channel) channel.autoDraft = on || undefined;
        return channel !== undefined;
      }),

    /** Adds a video to the home screen. Returns whether that was possible. */
    addPending: (given: Omit<NewVideoRow, 'publishedAt'>) =>
      update((state) => {
        const rows = [given].flatMap(pendingOf).filter((row) => mayBePending(state, row));
        state.pending.unshift(...rows);
        return rows.length > 0;
      }),
  };
}
