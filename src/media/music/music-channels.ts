import { mkdir, readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { fileSize } from '#kit/file-facts.ts';
import type { Os } from '#platform/types.ts';
import { BGM_EXTENSIONS, BGM_MIME_TYPES, MAX_BGM_PREVIEW_BYTES } from '#shared/limits.ts';
import { BGM_GENRES } from './bgm-genres.ts';
import type { MusicLibrary } from './music-library.ts';

interface MusicServices {
  music: MusicLibrary;
  os: Pick<Os, 'openDialog' | 'openPath'>;
  log(kind: string, message: string): void;
}

export function registerMusicChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { music, os, log }: MusicServices,
): void {
  const list = async () => music.publicBgmTracks(await music.listBgmTracks());

  handle('qx:shorts:list-bgm-tracks', list);
  handle('qx:shorts:list-bgm-genres', () => [...BGM_GENRES]);

  // The page receives the music as data, because media addresses don't serve sound files.
  handle('qx:shorts:bgm:read', async (_event, payload) => {
    const track = await music.resolveBgmTrack(payload?.id);
    let path = track?.path;
    if (track?.remote && !track.cached) {
      if (payload?.preview === true) path = music.remoteBgmPreviewPath(track.fileName) ?? undefined;
      else {
        const ready = await music.resolveBgmTrackReady(track.id);
        if (ready.failed) return { ok: false, reason: ready.reason };
      }
    }
    const size = path ? await fileSize(path) : 0;
    if (!path || size === 0 || size > MAX_BGM_PREVIEW_BYTES) return { ok: false };
    const mime = BGM_MIME_TYPES[extname(path).slice(1).toLowerCase()] ?? 'audio/mpeg';
    const bytes = await readFile(path).catch(() => null);
    return bytes ? { ok: true, mime, audioBase64: bytes.toString('base64') } : { ok: false };
  });

  handle('qx:shorts:bgm:fetch', async (event, payload) => {
    const id = payload?.id;
    const store = music.getBgmStore();
    if (typeof id !== 'string' || !store.isRemote(id)) return { ok: false, reason: 'unknown' };
    const fetched = await store.ensure(id, (ratio) =>
      pushToAsker(event, 'qx:shorts:bgm:progress', { id, ratio }),
    );
    if (fetched.ok) return { ok: true };
    log('bgm-fetch', `fail ${fetched.reason.slice(0, 24)}`);
    return { ok: false, reason: fetched.reason };
  });

  handle('qx:shorts:add-bgm-tracks', async () => {
    const { canceled, filePaths } = await os.openDialog({
      title: '배경음악으로 넣을 파일 고르기',
      several: true,
      filters: [{ name: '소리 파일', extensions: [...BGM_EXTENSIONS] }],
    });
    if (canceled || filePaths.length === 0) return { canceled: true, added: 0 };
    const { added, failed } = await music.copyBgmFiles(filePaths);
    return { canceled: false, added: added.length, failed, tracks: await list() };
  });

  handle('qx:shorts:open-bgm-folder', async () => {
    const path = music.getUserBgmDir();
    await mkdir(path, { recursive: true });
    await os.openPath(path);
    return { path };
  });
}
