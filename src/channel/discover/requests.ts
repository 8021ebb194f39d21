import type { OkAnswer } from '#shared/answer.ts';

export interface SavedVideo {
  id: string;
  title: string;
  channelTitle: string;
  publishedAt: string;
  views: number | null;
  /** When the four values above were fetched. Null when they were deleted because of their age. */
  seenAt: string | null;
  savedAt: string;
  note: string;
  expired: boolean;
}

export type VideoToSave = Pick<SavedVideo, 'id' | 'title' | 'channelTitle' | 'publishedAt' | 'views'>;

export interface DiscoverFilters {
  region: string;
  category: string;
  license?: string;
  length?: string;
  lang?: string;
  period?: string;
}

export type DiscoverAnswer = OkAnswer<{
  /** The server's result, unchecked. The page checks each item. */
  result: Record<string, unknown>;
  /** Whether the server filtered by licence. Set only when that was requested. */
  reuse?: boolean;
  /** Whether the server supports filtering by length and language. */
  long?: boolean;
  /** The server can also search for channels. */
  channels?: true;
}>;

export interface DiscoverRequests {
  'qx:shorts:discover:popular': (payload: DiscoverFilters) => DiscoverAnswer;
  'qx:shorts:discover:search': (payload: DiscoverFilters & { q: string; order: string }) => DiscoverAnswer;
  'qx:shorts:discover:channels': (payload: { q: string; region: string }) => DiscoverAnswer;
  'qx:shorts:discover:thumb': (payload: { id: string }) => OkAnswer<{ url: string }>;
  'qx:shorts:discover:open': (payload: { id: string }) => { ok: boolean; smoke?: true };
  'qx:shorts:discover:saved:list': () => OkAnswer<{ items: SavedVideo[]; corrupt: boolean }>;
  'qx:shorts:discover:saved:put': (payload: {
    video: VideoToSave;
    fetchedAt: string;
  }) => OkAnswer<{ item: SavedVideo }>;
  'qx:shorts:discover:saved:remove': (payload: { id: string }) => { ok: boolean };
  'qx:shorts:discover:saved:note': (payload: { id: string; note: string }) => OkAnswer<{ item: SavedVideo }>;
}
