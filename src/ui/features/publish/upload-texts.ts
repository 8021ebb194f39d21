import type { QxDesktop } from '#bridge/contract.ts';
import { parseTags } from '#channel/publish/rules/platform-fit.ts';
import { givenTitle } from '#editing/copy/given-title.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { needsAdult, needsTerms } from '#server/consent/consent-meta.ts';
import { type CopyRequest, MAX_COPY_TEXT, MAX_COPY_TITLE } from '#shared/copy-types.ts';
import type { Project } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { POST_LIMITS, type PostTexts } from '#shared/social.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { libraryRecord } from '#ui/editor/films/bake.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { TEXTS } from './ko-publish.ts';
import { clipKeyOf, dropOutdatedDraft, readUploadDrafts, saveUploadDraft } from './upload-drafts.ts';

const LANGUAGE_KEY = 'upload-language';
const RETRY_MS = 3000;
/** Temporary errors, after which a clip may be requested again. */
const PASSING = ['unavailable', 'network', 'busy', 'failed'];

export type UploadLanguage = keyof typeof TEXTS.languages;
type CopyBridge = Pick<QxDesktop['shorts']['copy'], 'prefillSupported' | 'generate'>;

interface Subject {
  clipKey: string;
  text: string;
  title: string;
  /** The language of the text. */
  language?: string;
}

const inTurn = createSerialQueue();
const asked = new Set<string>();

export function uploadLanguage(): UploadLanguage {
  const kept = String(readKept(LANGUAGE_KEY));
  return Object.hasOwn(TEXTS.languages, kept) ? (kept as UploadLanguage) : 'auto';
}
export const keepUploadLanguage = (language: UploadLanguage) => writeKept(LANGUAGE_KEY, language);

export const uploadRequest = ({ text, title, language }: Subject): CopyRequest => ({
  kind: 'upload',
  text: text.trim().slice(0, MAX_COPY_TEXT),
  title: title.trim().slice(0, MAX_COPY_TITLE) || undefined,
  language: uploadLanguage() === 'auto' ? language || 'ko' : uploadLanguage(),
});

/** Names the words of a film that a text is about. */
export const wordsKey = (text: string) => fnv1aKey(text.trim().slice(0, MAX_COPY_TEXT).replace(/\s+/g, ' '));

/** Returns null for an unusable result. */
export function readUploadText(result: unknown): PostTexts | null {
  const uploads = asRecord(result)?.uploads;
  const { title, description, hashtags } = asRecord(Array.isArray(uploads) && uploads[0]) ?? {};
  if (typeof title !== 'string' || typeof description !== 'string' || !title.trim()) return null;
  return {
    title: title.trim().slice(0, POST_LIMITS.title),
    description: description.slice(0, POST_LIMITS.description),
    tags: parseTags(Array.isArray(hashtags) ? hashtags.join(' ') : ''),
  };
}

/** The same request always gets the same id, so that the server recognises duplicates. */
async function prefillRequestId(askKey: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(`upload-prefill:${askKey}`));
  const bytes = new Uint8Array(digest, 0, 16);
  bytes[6] = (bytes[6]! & 0x0f) | 0x50;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return hex.replace(/(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

/** Automatic requests are allowed only when they cause no question to the user. */
export async function mayWriteUnasked(): Promise<boolean> {
  const meta = (await qxDesktop!.shorts.consent.get().catch(() => null))?.meta;
  return !!meta && !needsAdult(meta) && !needsTerms(meta);
}

/** Runs one automatic request at a time. Never throws, and never replaces the user's texts. */
export function prefill(subject: Subject, copyClient: CopyBridge, wait = RETRY_MS): Promise<void> {
  const { clipKey } = subject;
  const request = uploadRequest(subject);
  const of = wordsKey(subject.text);
  const askKey = `${clipKey}:${request.language}:${of}`;
  const hasDraft = () => readUploadDrafts().has(clipKey);
  return inTurn(async () => {
    if (!request.text || asked.has(askKey) || hasDraft() || !(await copyClient.prefillSupported())) return;
    asked.add(askKey);
    const requestId = await prefillRequestId(askKey);
    const ask = () =>
      copyClient
        .generate({ ...request, prefill: true, requestId })
        .catch(() => ({ ok: false, reason: 'unavailable' }) as const);
    let answer = await ask();
    if (!answer.ok && answer.reason === 'unavailable') {
      await new Promise((done) => setTimeout(done, wait));
      if (await copyClient.prefillSupported()) answer = await ask();
    }
    const texts = answer.ok && readUploadText(answer.result);
    if (texts || (!answer.ok && PASSING.includes(answer.reason ?? 'failed'))) asked.delete(askKey);
    if (texts && !hasDraft()) saveUploadDraft(clipKey, { all: { ...texts, prefilled: true, of } });
  }).catch(() => {});
}

/** Prepares texts for those clips that were made from proposals. */
export async function prefillUploadTexts(
  project: Project,
  clipIds: readonly string[],
  copyClient: CopyBridge,
) {
  const clips = project.clips.filter(
    ({ id, pick, segments }) => clipIds.includes(id) && pick && segments.length > 0,
  );
  if (clips.length === 0 || !(await mayWriteUnasked())) return;
  for (const clip of clips) {
    const clipKey = clipKeyOf(project.id, clip.id);
    const { text, title, language } = libraryRecord(project, clip.id);
    const subject = { clipKey, text, title: givenTitle(title), language };
    dropOutdatedDraft(clipKey, wordsKey(subject.text));
    await prefill(subject, copyClient);
  }
}
