/**
 * The channels for publishing. The page can only name files that this run made or the library allowed, and never an
 * address.
 */
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { SeenMark } from '#exports/library/requests.ts';
import { type ExportLibraryEntry, isMp4, postedFilms } from '#exports/library/rows.ts';
import type { MadeFiles } from '#exports/made-files.ts';
import { publishOptionsOf, socialJobIdOf } from '#exports/publish-fields.ts';
import { isFile } from '#kit/file-facts.ts';
import { notSaved } from '#kit/not-saved.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import { failed } from '#shared/answer.ts';
import type { SocialPlatform } from '#shared/limits.ts';
import { textOf, textUpTo } from '#shared/record.ts';
import {
  isPrivacy,
  isSocialPlatform,
  POST_LIMITS,
  type PostTexts,
  type PublishAnswer,
  type PublishRequest,
} from '#shared/social.ts';
import { ledgerView, type PublishLedger, seenMarks } from './publish-ledger.ts';
import type { RetryRunner } from './retry-runner.ts';
import type { SocialClient } from './social-client.ts';
import { textsIn } from './social-gateway.ts';

const NOT_OK = { ok: false } as const;
const ID_MAX = 64;
const MAX_SEEN_FILES = 50;

interface SocialServices {
  client: SocialClient;
  ledger: PublishLedger;
  runner: RetryRunner;
  publishRecorded(request: PublishRequest): Promise<PublishAnswer>;
  madeFiles: Pick<MadeFiles, 'resolve'>;
  readFilms(): Promise<readonly ExportLibraryEntry[]>;
  dataDeletionUrl: string;
  openExternal(url: string, where: 'social-connect' | 'config-page'): Promise<boolean>;
  showItem(path: string): void;
  onPublished(post: { platform: SocialPlatform; later: boolean }): void;
}

const tagsOf = (list: unknown) =>
  (textsIn(list) ?? [])
    .map((tag) => tag.trim().slice(0, POST_LIMITS.tag))
    .filter(Boolean)
    .slice(0, POST_LIMITS.tags);

/**
 * Checks the new text of a post. An edit replaces the stored text, so unlike for a new post nothing is shortened or
 * filled in.
 */
function jobTextOf(asked: { title?: unknown; description?: unknown; tags?: unknown }): PostTexts | null {
  const { description, tags } = asked;
  const title = textOf(asked.title).trim();
  if (!title || title.length > POST_LIMITS.title || !Array.isArray(tags)) return null;
  if (typeof description !== 'string' || description.length > POST_LIMITS.description) return null;
  return { title, description, tags: tagsOf(tags) };
}

export function registerSocialChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: SocialServices,
): void {
  const { client, ledger, runner, openExternal } = services;

  async function publishableFilePath(path: unknown): Promise<string | null> {
    const real = await services.madeFiles.resolve(path);
    return real && isMp4(real) ? real : null;
  }

  async function readableRows() {
    const read = await ledger.snapshot().catch(() => null);
    return read && !read.unreadable ? read.entries : null;
  }

  async function listJobs() {
    const answer = await client.jobs();
    if (answer.ok) await ledger.recognize(answer.jobs).catch(notSaved("sent posts' jobs"));
    return answer;
  }

  handle('qx:shorts:social:accounts', () => client.accounts());

  handle('qx:shorts:social:connect', async (_event, payload) => {
    if (!isSocialPlatform(payload?.platform)) return NOT_OK;
    const answer = await client.connect(payload.platform, payload.handle);
    return { ok: answer.ok && (await openExternal(answer.url, 'social-connect')) };
  });

  handle('qx:shorts:social:disconnect', (_event, payload) =>
    client.disconnect(textUpTo(payload?.accountId, ID_MAX)),
  );

  handle('qx:shorts:social:deletion-guide', async (_event, payload) => {
    const page = services.dataDeletionUrl;
    if (!isSocialPlatform(payload?.platform) || !page.startsWith('https://')) return NOT_OK;
    return { ok: await openExternal(`${page}#${payload.platform}`, 'config-page') };
  });

  handle('qx:shorts:social:jobs', (_event, payload) => {
    const asked = payload ?? {};
    // An invalid edit must end here. Otherwise it could be taken for a cancellation.
    if (asked.editId !== undefined) {
      const [id, texts] = [socialJobIdOf(asked.editId), jobTextOf(asked)];
      return id && texts ? client.edit(id, texts) : NOT_OK;
    }
    if (asked.rescheduleId) {
      const time = new Date(String(asked.scheduledAt ?? ''));
      if (Number.isNaN(time.getTime())) return NOT_OK;
      return client.reschedule(String(asked.rescheduleId).slice(0, ID_MAX), time.toISOString());
    }
    return asked.cancelId ? client.cancel(String(asked.cancelId).slice(0, ID_MAX)) : listJobs();
  });

  handle('qx:shorts:social:features', () => client.features());

  handle('qx:shorts:social:creator-info', (_event, payload) => {
    const accountId = textUpTo(payload?.accountId, ID_MAX);
    return accountId ? client.creatorInfo(accountId) : failed('failed');
  });

  handle('qx:shorts:social:facebook-pages', (_event, payload) =>
    client.facebookPages({
      accountId: textUpTo(payload?.accountId, ID_MAX),
      action: payload?.action,
      pageId: payload?.pageId,
    }),
  );

  handle('qx:shorts:social:publish', (_event, payload) =>
    client.stoppable(async () => {
      const asked = payload ?? {};
      const { platform, privacy } = asked;
      const filePath = await publishableFilePath(asked.filePath);
      const title = textOf(asked.title).trim().slice(0, POST_LIMITS.title);
      if (!filePath || !title || !isSocialPlatform(platform) || !isPrivacy(privacy)) return NOT_OK;
      const scheduledAt = textOf(asked.scheduledAt) || undefined;
      const answer = await services.publishRecorded({
        filePath,
        platform,
        accountId: textUpTo(asked.accountId, ID_MAX),
        title,
        description: textUpTo(asked.description, POST_LIMITS.description),
        tags: tagsOf(asked.tags),
        privacy,
        scheduledAt,
        options: publishOptionsOf(asked.options),
      });
      if (answer.ok) services.onPublished({ platform, later: scheduledAt !== undefined });
      return answer;
    }),
  );

  handle('qx:shorts:social:stop', () => {
    client.stop();
    return { ok: true };
  });

  handle('qx:shorts:social:seen', async (_event, payload) => {
    const rows = await readableRows();
    if (!rows) return NOT_OK;
    const keys = rows.length > 0 ? (textsIn(payload?.filePaths) ?? []).slice(0, MAX_SEEN_FILES) : [];
    const marks: Record<string, SeenMark[]> = {};
    for (const key of new Set(keys)) {
      const path = await publishableFilePath(key);
      const found = path ? seenMarks(rows, await quickFingerprint(path).catch(() => '')) : [];
      if (found.length > 0) marks[key] = found;
    }
    return { ok: true, marks };
  });

  handle('qx:shorts:social:ledger', async () => {
    const rows = await readableRows();
    if (!rows) return NOT_OK;
    const filmOf = postedFilms(await services.readFilms().catch(() => []));
    return {
      ok: true,
      ...(await ledgerView(rows, { isFile, filmOf, attempted: runner.attempted() })),
      isUnsaved: ledger.hasUnwritten(),
    };
  });

  handle('qx:shorts:social:retry', (_event, payload) =>
    client.stoppable(async () => {
      const jobId = socialJobIdOf(payload?.jobId);
      if (!jobId) return NOT_OK;
      const { features, unknown } = await client.features({ fresh: true });
      // The server may be one that repeats jobs itself. While that is unknown, no new job may be created.
      if (unknown) return failed('server-unknown');
      if (!features.includes('job-retry')) return runner.retry(jobId);
      return runner.retry(jobId, {
        filePath: await publishableFilePath(payload?.filePath),
        async sameRow(filePath) {
          const answer = await client.retry({ jobId, filePath });
          if (answer.ok) await ledger.touch(jobId).catch(notSaved("post's state"));
          return answer;
        },
      });
    }),
  );

  handle('qx:shorts:social:reveal', async (_event, payload) => {
    const jobId = socialJobIdOf(payload?.jobId);
    if (!jobId) return NOT_OK;
    await ledger.noteByHand(jobId).catch(() => runner.forbid(jobId));
    const row = await ledger.byJob(jobId).catch(() => null);
    if (!row || !(await isFile(row.filePath))) return NOT_OK;
    services.showItem(row.filePath);
    return { ok: true };
  });
}
