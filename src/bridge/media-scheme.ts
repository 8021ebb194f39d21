import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { parseByteRange } from '#kit/byte-range.ts';
import { type FilePatch, patchedFile } from '#kit/patched-read.ts';
import { yieldRead } from '#kit/patient-files.ts';
import type { MediaAnswer, MediaHandler, MediaRequest } from '#platform/types.ts';
import {
  createMediaProtocolPathResolver,
  createMediaReadRegistry,
  getMediaContentType,
} from './media-protocol-paths.ts';

const WHOLE_PICTURE_MAX_BYTES = 32 * 1024 * 1024;
const CHUNK_BYTES = 256 * 1024;

const EMOJI_STYLES = ['2d', '3d'];
const EMOJI_CELL_SIZE = 72;
const EMOJI_CODE = /^[0-9a-f_]{4,80}$/;
const YEAR = 'max-age=31536000, immutable';

export interface EmojiPictures {
  ensure(
    code: string,
    style: string,
    size: number,
  ): Promise<{ ok: true; path: string } | { ok: false; reason?: string }>;
}

interface MediaSchemeServices {
  /** Called for each request, so that newly created folders are included. */
  getRoots(): readonly string[];
  /** The real path of a file that this run produced or was allowed to read; null for others. */
  resolveGenerated(filePath: string): Promise<string | null>;
  emoji: EmojiPictures;
  /** Bytes that the page gets in place of a video's own, which a browser would misunderstand. */
  playedColoursOf(path: string): Promise<FilePatch | null>;
  /** The path of a JPEG or WebP picture that ships with the edition; null when there is none. */
  decorPath(file: string): string | null;
}

function textAnswer(status: number, text: string): MediaAnswer {
  return { status, headers: {}, body: Buffer.from(text) };
}

/** Serves media addresses: `qx-media://local/<encoded path>`, `…://emoji/…` and `…://decor/…`. */
export function createMediaProtocolHandler(services: MediaSchemeServices): MediaHandler {
  const resolveAllowed = createMediaProtocolPathResolver(services.getRoots);
  const mediaReads = createMediaReadRegistry();

  async function resolveGenerated(filePath: string): Promise<string | null> {
    const real = await services.resolveGenerated(filePath);
    return real !== null && getMediaContentType(real) ? real : null;
  }

  async function serveEmojiThumb(url: URL): Promise<MediaAnswer> {
    const [style = '', size, code = ''] = url.pathname.slice(1).split('/');
    if (!EMOJI_STYLES.includes(style) || size !== String(EMOJI_CELL_SIZE) || !EMOJI_CODE.test(code)) {
      return textAnswer(404, 'Not found');
    }
    const picture = await services.emoji.ensure(code, style, EMOJI_CELL_SIZE);
    if (!picture.ok) return textAnswer(404, picture.reason ?? 'Not found');
    return wholeFile(picture.path, 'image/png', YEAR);
  }

  async function serveDecor(url: URL): Promise<MediaAnswer> {
    const path = services.decorPath(url.pathname.slice(1));
    if (path === null) return textAnswer(404, 'Not found');
    // The picture is cached, because the preview is built again after every change and shouldn't wait for its
    // background each time.
    return wholeFile(path, getMediaContentType(path) ?? 'image/webp', 'max-age=600');
  }

  async function wholeFile(path: string, type: string, cacheControl: string): Promise<MediaAnswer> {
    const body = await readFile(path);
    return {
      status: 200,
      headers: {
        'Content-Type': type,
        'Content-Length': String(body.length),
        'Cache-Control': cacheControl,
      },
      body,
    };
  }

  async function streamedFile(
    path: string,
    type: string,
    size: number,
    request: MediaRequest,
  ): Promise<MediaAnswer> {
    // A range without an end is answered to the end of the file, since the browser would take a shorter answer for the
    // whole file.
    const range = parseByteRange(request.headers.get('range'), size);
    const { start, end } = range ?? { start: 0, end: size - 1 };
    const headers: Record<string, string> = {
      'Content-Type': type,
      'Content-Length': String(end - start + 1),
      'Accept-Ranges': 'bytes',
    };
    if (range) headers['Content-Range'] = `bytes ${start}-${end}/${size}`;
    const status = range ? 206 : 200;
    const patch = type.startsWith('video/') ? await services.playedColoursOf(path) : null;
    if (size === 0 || request.signal.aborted) return { status, headers, body: null };

    const read = createReadStream(path, {
      start,
      end,
      highWaterMark: CHUNK_BYTES,
      ...(patch && { fs: patchedFile(patch) }),
    });
    const drop = () => read.destroy();
    mediaReads.add(read);
    yieldRead(path, read);
    request.signal.addEventListener('abort', drop, { once: true });
    read.on('close', () => {
      mediaReads.remove(read);
      request.signal.removeEventListener('abort', drop);
    });
    // An error ends the connection. Without this listener, an error between two reads would end the core.
    read.on('error', (error) => console.warn('[qx-media] media read failed', path, error));
    return { status, headers, body: read };
  }

  async function serve(request: MediaRequest): Promise<MediaAnswer> {
    const url = new URL(request.url);
    if (url.host === 'emoji') return serveEmojiThumb(url);
    if (url.host === 'decor') return serveDecor(url);
    const encoded = url.host === 'local' ? url.pathname.slice(1) : url.host.toLowerCase() + url.pathname;
    const requested = decodeURIComponent(encoded);
    const path = resolveAllowed(requested) ?? (await resolveGenerated(requested));
    if (path === null) {
      // The page only learns that the media can't be played, so this line is the only record of the reason.
      console.warn('[qx-media] 403 — 열어 줄 수 없는 자리', requested);
      return textAnswer(403, 'Preview file not allowed');
    }
    const { size } = await stat(path);
    const type = getMediaContentType(path)!;
    return type.startsWith('image/') && size <= WHOLE_PICTURE_MAX_BYTES
      ? wholeFile(path, type, 'no-cache')
      : streamedFile(path, type, size, request);
  }

  return async (request) => {
    try {
      return await serve(request);
    } catch (error) {
      console.warn('[qx-media] 500 — 파일을 못 읽었습니다', request.url, error);
      return textAnswer(500, 'Could not read preview file');
    }
  };
}
