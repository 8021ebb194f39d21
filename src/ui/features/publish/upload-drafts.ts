// Saved texts for posting a clip, on this computer: written by the user, or prepared by an AI.
import { SOCIAL_PLATFORM_KEYS, type SocialPlatform } from '#shared/limits.ts';
import { asRecord } from '#shared/record.ts';
import type { PostTexts } from '#shared/social.ts';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import type { EarlierTexts } from './publish-store.ts';

const KEY = 'upload-drafts';
const MAX_CLIPS = 100;
const SLOTS = ['all', ...SOCIAL_PLATFORM_KEYS] as const;

interface UploadDraft extends PostTexts {
  /** Prepared by an AI and not edited since. */
  prefilled?: true;
  /** The title was written by an AI and not edited since. */
  hasAiTitle?: true;
  /** The key of the words for which an AI has prepared it. */
  of?: string;
}

type DraftSlots = Partial<Record<SocialPlatform | 'all', UploadDraft>>;

export const clipKeyOf = (projectId: string, clipId: string) => `${projectId}/${clipId}`;

function cleanUploadDraft(value: unknown): UploadDraft | null {
  const { title, description, tags, prefilled, hasAiTitle, of } = asRecord(value) ?? {};
  if (typeof title !== 'string' || typeof description !== 'string' || !Array.isArray(tags)) return null;
  const texts = tags.filter((tag) => typeof tag === 'string');
  const draft = {
    title,
    description,
    tags: texts,
    prefilled: prefilled === true || undefined,
    hasAiTitle: hasAiTitle === true || undefined,
  };
  return typeof of === 'string' ? { ...draft, of } : draft;
}

/** Ordered by the time of their last save. */
export function readUploadDrafts(): Map<string, DraftSlots> {
  const pairs = readKept(KEY);
  const drafts = new Map<string, DraftSlots>();
  for (const [key, stored] of Array.isArray(pairs) ? pairs.filter(Array.isArray) : []) {
    const slots = SLOTS.map((slot) => [slot, cleanUploadDraft(asRecord(stored)?.[slot])]).filter(
      ([, draft]) => draft,
    );
    if (typeof key === 'string' && slots.length > 0) drafts.set(key, Object.fromEntries(slots));
  }
  return drafts;
}

/** Removes an unedited AI text that was written for other words, such as an old price. */
export function dropOutdatedDraft(clipKey: string, of: string): void {
  const drafts = readUploadDrafts();
  const draft = drafts.get(clipKey)?.all;
  if (!draft?.prefilled || !draft.of || draft.of === of) return;
  drafts.delete(clipKey);
  writeKept(KEY, [...drafts]);
}

/** Replaces all saved texts of a clip. Of more than a hundred clips, unedited AI texts are deleted first. */
export function saveUploadDraft(clipKey: string, slots: DraftSlots): void {
  const drafts = readUploadDrafts();
  drafts.delete(clipKey);
  drafts.set(clipKey, slots);
  while (drafts.size > MAX_CLIPS) {
    const all = [...drafts];
    const untouched = all.find(([, own]) => Object.values(own).every(({ prefilled }) => prefilled));
    drafts.delete((untouched ?? all[0]!)[0]);
  }
  writeKept(KEY, [...drafts]);
}

const EARLIER_KEY = 'earlier-upload-texts';

export const readEarlierTexts = (clipKey: string): EarlierTexts =>
  readAnswers<EarlierTexts>(EARLIER_KEY)[clipKey] ?? [];
export const saveEarlierTexts = (clipKey: string, texts: EarlierTexts) =>
  keepAnswer(EARLIER_KEY, clipKey, texts);
