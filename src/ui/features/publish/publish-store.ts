// The films that were handed over for posting, and the form about them. Both outlive the screen.
import type { PublishResult } from '#channel/publish/rules/publish-results.ts';
import type { OwnText, PublishForm } from '#channel/publish/rules/upload-form.ts';
import type { LibraryItem, SeenMark } from '#exports/library/requests.ts';
import { createStore } from '#ui/kit/store.ts';

export interface PublishItem extends Partial<OwnText> {
  row: LibraryItem;
  /** As edited. */
  title: string;
  /** The title that an AI wrote last. */
  aiTitle?: string;
  /** Credit lines that the user took out. */
  creditsOff?: readonly string[];
  /** Its clip was opened, and nothing tells whether the film still matches it. */
  unsure?: boolean;
  reExportFailed?: boolean;
}

export interface PublishSet {
  id: number;
  items: readonly PublishItem[];
  form: PublishForm;
  /** TikTok's switch for commercial content. */
  disclose: boolean;
  /** The ticked accounts, in the order of their ticks; null until accounts and marks are known. */
  chosen: readonly string[] | null;
  /** By path, with those of the clip's other versions; null until they are read. */
  marks: Readonly<Record<string, SeenMark[]>> | null;
  areMarksBroken: boolean;
  /** With them the end screen is shown. */
  results: readonly PublishResult[] | null;
  /** Why the last send ended early. */
  note: string | null;
}

export interface ReExportTicket {
  publishId: number;
  index: number;
  projectId: string;
  clipId: string;
}

export const publishing = createStore({
  set: null as PublishSet | null,
  sending: null as { done: number; all: number; isStopping: boolean } | null,
  /** The marks at hand may miss a post. */
  isReadingMarks: false,
  ticket: null as ReExportTicket | null,
});

/** With `id`, only while that set is still the one. */
export function changeSet(change: Partial<PublishSet>, id?: number): void {
  const { set } = publishing.get();
  if (set && (id ?? set.id) === set.id) publishing.set({ set: { ...set, ...change } });
}
