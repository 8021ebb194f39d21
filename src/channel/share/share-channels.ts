import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { ExportLibrary } from '#exports/library/export-library-store.ts';
import { notSaved } from '#kit/not-saved.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import type { LinkAnswer } from './requests.ts';
import type { ShareClient } from './share-client.ts';

interface ShareServices {
  client: ShareClient;
  library: Pick<ExportLibrary, 'byId' | 'setShare' | 'clearShare'>;
  /** Called when an upload has ended, because an update may be waiting for that. */
  onUploadEnded(): void;
  /** Gets reasons for the log, never a title, an address or a password. */
  log(line: string): void;
}

export function registerShare(
  { registerTrustedShortsHandle: handle }: RequestFrame,
  services: ShareServices,
) {
  const { client, library, onUploadEnded, log } = services;
  function logged(operation: string, answer: LinkAnswer) {
    log(`${operation} -> ${answer.ok ? 'ok' : answer.reason}`);
    return answer;
  }

  handle('qx:shorts:share:features', async () => ({ share: await client.features() }));

  handle('qx:shorts:share:create', async (event, payload) => {
    const { libraryId, days, password, allowDownload, allowComments } = payload ?? {};
    const entry = isValidId(libraryId) ? await library.byId(libraryId).catch(() => null) : null;
    if (!entry || entry.overwritten) return logged('create', failed('not_found'));
    const answer = await client.create({
      filePath: entry.path,
      title: entry.title,
      days,
      password,
      allowDownload,
      allowComments,
      durationS: entry.durationSeconds,
      onProgress: (percent) =>
        pushToAsker(event, 'qx:shorts:share:progress', { libraryId: entry.id, percent }),
    });
    // The link is valid even if the library can't store it.
    if (answer.ok) await library.setShare(entry.id, answer.share).catch(notSaved('shared link'));
    onUploadEnded();
    return logged('create', answer);
  });

  handle('qx:shorts:share:cancel', () => ({ ok: client.cancel() }));
  handle('qx:shorts:share:list', () => client.list());
  handle('qx:shorts:share:update', async (_event, payload) =>
    logged('update', await client.update(payload?.id, payload ?? {})),
  );
  handle('qx:shorts:share:stop', async (_event, payload) => {
    const answer = await client.stop(payload?.id);
    if (answer.ok) await library.clearShare(answer.share.id).catch(notSaved('ended link'));
    return logged('stop', answer);
  });
  handle('qx:shorts:share:comments', (_event, payload) => client.comments(payload?.id));
  handle('qx:shorts:share:delete-comment', (_event, payload) =>
    client.deleteComment(payload?.id, payload?.commentId),
  );
  handle('qx:shorts:share:read', (_event, payload) => client.markRead(payload?.id));
}
