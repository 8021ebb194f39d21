import type { PublishResult } from '#channel/publish/rules/publish-results.ts';
import type { OwnText, PublishForm } from '#channel/publish/rules/upload-form.ts';
import type { LibraryItem, SeenMark } from '#exports/library/requests.ts';
import type { Earlier } from '#shared/earlier.ts';
import { isLongText, keepInMindWhile } from '#ui/editor/project/activity.ts';
import { createStore } from '#ui/kit/state/store.ts';

export interface PublishItem extends Partial<OwnText> {
  row: LibraryItem;
  /** The title as edited by the user. */
  title: string;
  /** The latest title written by the AI. */
  aiTitle?: string;
  /** The texts before the user has changed any. */
  given?: PublishItem;
  /** Credit lines that the user has removed. */
  creditsOff?: readonly string[];
  /** The clip was opened, so the video may no longer match it. */
  unsure?: boolean;
  reExportFailed?: boolean;
}

/** Texts that written ones have replaced, with the title if that was replaced, too. */
export type EarlierTexts = Earlier<OwnText & { title?: string }>;

export interface PublishSet {
  id: number;
  items: readonly PublishItem[];
  form: PublishForm;
  earlierTexts: EarlierTexts;
  /** TikTok's switch for commercial content. */
  disclose: boolean;
  /** The selected accounts in order of selection; null until accounts and marks are loaded. */
  chosen: readonly string[] | null;
  /** Earlier posts by file path, including other versions of the clip; null until they are loaded. */
  marks: Readonly<Record<string, SeenMark[]>> | null;
  areMarksBroken: boolean;
  /** By file path, the numbers that only earlier films of the clip say. */
  oldNumbers: Readonly<Record<string, string[]>>;
  /** What was or may have been posted before sending ended early. The next press sends only the rest. */
  sent: readonly PublishResult[];
  /** The end screen is shown when this is set. */
  results: readonly PublishResult[] | null;
  /** Why sending ended early. */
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
  /** Sets of several videos that others have replaced before they were posted, the latest first. */
  asides: [] as readonly PublishSet[],
  sending: null as { done: number; all: number; isStopping: boolean } | null,
  /** The marks are being reloaded, so a post may be missing from them. */
  isReadingMarks: false,
  ticket: null as ReExportTicket | null,
});
keepInMindWhile(publishing, ({ sending }) => sending !== null, 'upload');
// The texts of a single video are kept for its next post.
keepInMindWhile(
  publishing,
  ({ set, asides }) =>
    [set, ...asides].some(
      (each) => each && !each.results && each.items.length > 1 && isLongText(each.form.description),
    ),
  'typed',
);

/** Whether this set has posted a file to an account, and won't do so again. */
export const wasSent = ({ sent }: Pick<PublishSet, 'sent'>, filePath: string, accountId: string) =>
  sent.some(({ payload }) => payload.filePath === filePath && payload.accountId === accountId);

export function changeSet(change: Partial<PublishSet>): void {
  const { set } = publishing.get();
  if (set) publishing.set({ set: { ...set, ...change } });
}
