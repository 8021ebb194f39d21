// Adds an administrator's new video: makes its three files, uploads them and publishes the item.
import { mkdir } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { holds, isOneOf } from '#ai/create/field-rules.ts';
import { fileSize } from '#kit/file-facts.ts';
import { sha256File } from '#kit/models/model-store.ts';
import { rm } from '#kit/patient-files.ts';
import { asFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { LIBRARY_SEASONS, LIBRARY_SLOTS } from '../hub/server/records.ts';
import {
  aspectOf,
  compressArgs,
  LIBRARY_THUMB_AT,
  nextKbps,
  previewArgs,
  thumbArgs,
  videoKbpsFor,
} from './encode-values.ts';
import type { LibraryJob, LibraryServices } from './library.ts';
import { LIBRARY_MAX_SECONDS, LIBRARY_TITLE_MAX, type LibraryUploadForm } from './requests.ts';
import { createStoragePuts } from './storage-puts.ts';
import type { Traits } from './traits.ts';

const UPLOAD_FOLDER = 'church-library-up';
const ORIGINAL_EXTS = ['mp4', 'mov', 'm4v', 'mkv'];
const PICK = { title: '올릴 영상 고르기', filters: [{ name: '영상', extensions: ORIGINAL_EXTS }] };
/** Share of the main file in the progress of the stage "encode". */
const MAIN_SHARE = 0.85;
const PASSES = 2;

export function uploadInputOf(payload: unknown): Required<LibraryUploadForm> | null {
  const { title: typed, season, slot, sort = 0, keepOriginal } = asRecord(payload) ?? {};
  const title = typeof typed === 'string' ? typed.trim() : '';
  if (!holds(title, LIBRARY_TITLE_MAX) || typeof sort !== 'number' || !Number.isInteger(sort)) return null;
  if (!isOneOf(LIBRARY_SEASONS, season) || !isOneOf(LIBRARY_SLOTS, slot)) return null;
  return { title, season, slot, sort, keepOriginal: keepOriginal === true };
}

async function filledSize(path: string): Promise<{ sizeBytes: number }> {
  const sizeBytes = await fileSize(path);
  if (sizeBytes === 0) throw new Error('a file is missing or empty');
  return { sizeBytes };
}

/** Never rejects. After an error, the reason is the name of the stage in which it happened. */
export async function upload(
  services: LibraryServices,
  { keepOriginal, ...form }: Required<LibraryUploadForm>,
  { signal, tools, push }: LibraryJob,
): Promise<OkAnswer<{ id: string }>> {
  const dir = join(services.intakeTempDir, UPLOAD_FOLDER);
  const [main, preview, thumb] = [join(dir, 'main.mp4'), join(dir, 'preview.mp4'), join(dir, 'thumb.jpg')];
  let stage = 'encode';

  /** Encodes the source even when it is small enough, because only then can a card be joined to it without encoding. */
  async function compress(src: string, { video, audio, durationSeconds }: Traits) {
    const { width, height } = await services.probeVideo(src);
    const aspect = aspectOf(width ?? video.width, height ?? video.height);
    const toFilm = await asFilmColours(video.colours, join(dir, 'colours.cube'));
    let videoKbps: number | null = videoKbpsFor(durationSeconds);
    for (let pass = 0; pass < PASSES; pass += 1) {
      const args = compressArgs({ src, out: main, aspect, videoKbps, hasAudio: audio !== null, toFilm });
      await tools.encode(args, durationSeconds, (ratio) => push('encode', ratio * MAIN_SHARE));
      videoKbps = nextKbps((await filledSize(main)).sizeBytes, videoKbps);
      if (videoKbps === null) return aspect;
    }
    throw new Error('the main file stays too large');
  }

  async function prepare(src: string, traits: Traits) {
    const aspect = await compress(src, traits);
    const at = Math.min(LIBRARY_THUMB_AT, traits.durationSeconds / 2);
    await tools.encode(previewArgs({ src: main, out: preview, aspect }));
    await tools.encode(thumbArgs({ src: main, out: thumb, aspect, at }));
    const made = await tools.probeFile(main);
    if (!made) throw new Error('the main file is unreadable');
    return {
      files: {
        main: await filledSize(main),
        preview: await filledSize(preview),
        thumb: await filledSize(thumb),
      },
      facts: { aspect, durationS: roundTo(made.durationSeconds, 2), sha256: await sha256File(main) },
    };
  }

  async function send(src: string, made: Awaited<ReturnType<typeof prepare>>['files']) {
    const ext = extname(src).slice(1).toLowerCase();
    const original = keepOriginal && ORIGINAL_EXTS.includes(ext) ? { ...(await filledSize(src)), ext } : null;
    const files = original ? { ...made, original } : made;
    signal.throwIfAborted();
    const links = await services.client.libraryUploadUrl(files);
    if (!links.ok || (original && !links.uploads.original)) throw new Error('no links were given');
    const { itemId, uploads } = links;

    const total = Object.values(files).reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
    let sent = 0;
    const { putSmall, putMultipart } = createStoragePuts(services.fetchImpl, signal, (bytes) => {
      sent += bytes;
      push('upload', Math.min(1, sent / total));
    });
    push('upload', 0);
    const mainParts = await putMultipart(main, made.main.sizeBytes, uploads.main);
    await putSmall(preview, uploads.preview.url, 'video/mp4');
    await putSmall(thumb, uploads.thumb.url, 'image/jpeg');
    const target = original ? uploads.original : undefined;
    const originalParts = target && (await putMultipart(src, original!.sizeBytes, target));
    return {
      itemId,
      uploadIds: { main: uploads.main.uploadId, original: target?.uploadId },
      parts: { main: mainParts, original: originalParts },
      originalExt: original?.ext,
    };
  }

  try {
    const [src] = (await services.pickVideos(PICK)).filePaths;
    if (!src) return failed('canceled');
    await rm(dir, { recursive: true, force: true });
    await mkdir(dir, { recursive: true });
    push('encode', null);
    const traits = await tools.probeFile(src);
    if (!traits) return failed('encode');
    if (traits.durationSeconds > LIBRARY_MAX_SECONDS) return failed('too-long');
    const { files, facts } = await prepare(src, traits);
    push('encode', 1);

    stage = 'upload';
    const stored = await send(src, files);
    signal.throwIfAborted();

    stage = 'publish';
    const published = await services.client.libraryPublish({ ...form, ...facts, ...stored });
    return published.ok ? published : failed('publish');
  } catch (error) {
    if (signal.aborted) return failed('canceled');
    services.log('church', `library upload failed at ${stage} (${(error as Error).name})`);
    return failed(stage);
  } finally {
    await rm(dir, { recursive: true, force: true }).catch(() => {});
  }
}
