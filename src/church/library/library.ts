/**
 * Manages the videos that all churches share. Files are transferred directly between this computer and the storage. Our
 * server only lists them and signs the links. One download or upload runs at a time.
 */

import { join } from 'node:path';
import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { sweepFolder } from '#kit/prune-folder.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { safe } from '../hub/channel-handlers.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import type { ChurchStep } from '../hub/church-ipc.ts';
import type { ChurchClient } from '../hub/server/church-client.ts';
import { download, orderOf } from './download.ts';
import { createListing } from './listing.ts';
import { createMediaTools, type MediaTools } from './media-tools.ts';
import type { LibraryProgress } from './requests.ts';
import { upload, uploadInputOf } from './upload.ts';

const LIBRARY_DIR = 'church-library';
/** Names of incomplete files in the export folder, left when a join, copy or conversion was killed. */
const UNFINISHED = /^(\..*|.*\.mp4)\.part\.mp4$/;

export interface LibraryServices
  extends Pick<
    ChurchDeps,
    | 'log'
    | 'userDataDir'
    | 'intakeTempDir'
    | 'mediaUrl'
    | 'runFfmpeg'
    | 'ffprobePath'
    | 'probeVideo'
    | 'cardGraph'
    | 'exportDir'
    | 'uniquePath'
    | 'recordMade'
    | 'reveal'
    | 'pickVideos'
  > {
  client: Pick<ChurchClient, Extract<keyof ChurchClient, `library${string}`>>;
  fetchImpl: typeof fetch;
  now(): number;
}

export interface LibraryJob {
  signal: AbortSignal;
  tools: MediaTools;
  push(stage: LibraryProgress['stage'], ratio: number | null): void;
}

export function createLibrary(services: LibraryServices) {
  const { client, mediaUrl, fetchImpl, now } = services;
  const previewsDir = join(services.userDataDir, LIBRARY_DIR, 'previews');
  const cacheDir = join(services.userDataDir, LIBRARY_DIR, 'cache');
  let running: { id?: string; stop: AbortController; ended: Promise<unknown> } | null = null;
  /** Only these files may be shown in their folder. */
  const savedPaths = new Set<string>();
  const busyId = () => running?.id;
  const listing = createListing({ client, mediaUrl, fetchImpl, now, previewsDir, cacheDir, busyId });

  function runJob<Answer>(asker: AskerEvent, work: (job: LibraryJob) => Promise<Answer>, id?: string) {
    const stop = new AbortController();
    const ended = work({
      signal: stop.signal,
      tools: createMediaTools(services, stop.signal),
      push: (stage, ratio) => pushToAsker(asker, 'church:library-progress', { stage, ratio }),
    }).finally(() => {
      running = null;
    });
    running = { id, stop, ended };
    return ended;
  }

  return {
    sweepLeftovers: async () => sweepFolder(await services.exportDir(), UNFINISHED, now()),

    list: listing.list,
    preview: listing.preview,

    async get(payload: unknown, asker: AskerEvent) {
      const read = orderOf(payload);
      if (!read.ok) return read;
      if (running) return failed('busy');
      const { order } = read;
      const answer = await runJob(asker, (job) => download(services, cacheDir, order, job), order.id);
      if (answer.ok) savedPaths.add(answer.path);
      return answer;
    },

    async upload(payload: unknown, asker: AskerEvent) {
      if (!listing.isAdmin()) return failed('not_admin');
      if (running) return failed('busy');
      const form = uploadInputOf(payload);
      if (!form) return failed('publish');
      const answer = await runJob(asker, (job) => upload(services, form, job));
      if (answer.ok) listing.markStale();
      return answer;
    },

    show: async (payload: unknown) => (await client.libraryShow(asRecord(payload) ?? {})).ok,

    reveal(filePath: unknown): boolean {
      if (typeof filePath !== 'string' || !savedPaths.has(filePath)) return false;
      services.reveal(filePath);
      return true;
    },

    cancel(): boolean {
      running?.stop.abort();
      return running !== null;
    },
    isBusy: () => running !== null,
    idle: async () => running?.ended,
  };
}

export const registerLibraryIpc: ChurchStep = ({ deps, client }) => {
  const library = createLibrary({ ...deps, client, fetchImpl: fetch, now: Date.now });
  const { registerHandle } = deps;
  const refuse = () => ({ ok: false as const });
  library.sweepLeftovers().catch(() => {});

  registerHandle('church:library-list', safe(library.list, refuse));
  registerHandle(
    'church:library-preview',
    safe(({ id }) => library.preview(id), refuse),
  );
  registerHandle('church:library-get', safe(library.get, refuse));
  registerHandle('church:library-cancel', () => ({ ok: library.cancel() }));
  registerHandle(
    'church:library-reveal',
    safe(async ({ filePath }) => ({ ok: library.reveal(filePath) }), refuse),
  );
  registerHandle('church:library-upload', safe(library.upload, refuse));
  registerHandle(
    'church:library-show',
    safe(async (asked) => ({ ok: await library.show(asked) }), refuse),
  );
  deps.busyTests.set(library.isBusy, 'download');
  return library;
};
