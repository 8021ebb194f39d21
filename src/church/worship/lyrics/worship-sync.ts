// Lets the server time lyrics with the sound of a source. One request runs at a time.
import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { rm } from '#kit/patient-files.ts';
import { failed } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { asRecord } from '#shared/record.ts';
import type { ChurchDeps } from '../../hub/church-deps.ts';
import type { ChurchClient } from '../../hub/server/church-client.ts';
import type { LyricSyncAnswer } from '../requests.ts';
import { focusChunksOf, focusProxyArgs, syncAudioArgs, syncKbps } from './sync-args.ts';
import { fitAnswerOf, type SyncInput, syncInputOf, syncLinesOf, syncWordsOf } from './sync-records.ts';

const EXTRACT_TIMEOUT_MS = 120_000;
const PROXY_TIMEOUT_MS = 300_000;
const UPLOAD_TIMEOUT_MS = 180_000;
const MIN_FILE_BYTES = 100;
const FOCUS_UPLOAD_MAX_BYTES = 40 * 1024 * 1024;
/** Pictures of the congregation are only sent to this service, whatever address the server names. */
export const GEMINI_UPLOAD_PREFIX = 'https://generativelanguage.googleapis.com/upload/';
const FILE_NAME_RE = /^files\/[a-z0-9-]{1,64}$/;

export interface WorshipSyncServices
  extends Pick<ChurchDeps, 'runFfmpeg' | 'sourceAllowed' | 'intakeTempDir'>,
    Pick<ChurchClient, 'lyricSync'> {
  fetchImpl?: (url: string, init: RequestInit) => Promise<Response>;
}

export function createWorshipSyncHandler(services: WorshipSyncServices) {
  const { runFfmpeg, sourceAllowed, intakeTempDir, lyricSync, fetchImpl = fetch } = services;
  let isRunning = false;

  /** Rejects when ffmpeg makes no usable file. */
  async function made(file: string, args: string[], timeoutMs: number) {
    await runFfmpeg(args, { timeoutMs, killSignal: 'SIGKILL' });
    const bytes = await readFile(file);
    if (bytes.length < MIN_FILE_BYTES) throw new Error('ffmpeg wrote an empty file');
    return bytes;
  }

  /** Returns the name under which the file service stores the data. */
  async function uploadChunk(link: string, body: Uint8Array<ArrayBuffer>): Promise<string | null> {
    if (!link.startsWith(GEMINI_UPLOAD_PREFIX)) return null;
    const response = await fetchImpl(link, {
      method: 'POST',
      headers: {
        'X-Goog-Upload-Offset': '0',
        'X-Goog-Upload-Command': 'upload, finalize',
        'content-type': 'video/mp4',
      },
      body,
      redirect: 'error',
      signal: AbortSignal.timeout(UPLOAD_TIMEOUT_MS),
    });
    const name = asRecord(asRecord(await response.json())?.file)?.name;
    return response.ok && typeof name === 'string' && FILE_NAME_RE.test(name) ? name : null;
  }

  /** The pictures are too large for our server, so small copies are uploaded directly to the file service. */
  async function prepareFocus({ path, seconds }: SyncInput, requestId: string, dir: string) {
    const proxies = [];
    for (const [index, chunk] of focusChunksOf(seconds).entries()) {
      const file = join(dir, `focus-${index}.mp4`);
      const proxy = await made(file, focusProxyArgs(path, file, chunk), PROXY_TIMEOUT_MS);
      if (proxy.length > FOCUS_UPLOAD_MAX_BYTES) return undefined;
      proxies.push(proxy);
    }
    const chunks = proxies.map(({ length }) => ({ bytes: length }));
    const slots = await lyricSync({ requestId, mode: 'fit-upload', seconds, chunks, lines: [], audio: '' });
    const uploads = (slots.ok && slots.uploads) || [];
    if (uploads.length !== proxies.length) return undefined;
    const files = await Promise.all(
      proxies.map((proxy, index) => uploadChunk(uploads[index]!.url, proxy).catch(() => null)),
    );
    return files.includes(null) ? undefined : { files };
  }

  async function ask(input: SyncInput, dir: string): Promise<LyricSyncAnswer> {
    const { path, seconds, mode, lines, focus: focusAsked, onlyOpen } = input;
    const song = join(dir, 'song.ogg');
    const sound = await made(song, syncAudioArgs(path, song, syncKbps(seconds)), EXTRACT_TIMEOUT_MS);
    const requestId = randomUUID();
    const wantsFocus = mode === 'fit' && focusAsked;
    const prepared = async () =>
      onlyOpen ? { files: [] } : prepareFocus(input, requestId, dir).catch(() => undefined);
    const focus = wantsFocus ? await prepared() : undefined;
    // Hints are left out when there are lyrics, because these tell the server more.
    const hints = lines.length > 0 ? [] : input.hints;
    const asked = { requestId, audio: sound.toString('base64'), lines, mode, hints, onlyOpen };
    let answer = await lyricSync({ ...asked, focus });
    // The pictures couldn't be uploaded for it.
    if (onlyOpen && focus && !answer.ok && answer.reason === 'gone') answer = await lyricSync(asked);
    if (!answer.ok) return failed(answer.reason);
    if (mode === 'fit') {
      const fit = fitAnswerOf(answer);
      return fit ? { ok: true, ...fit, focusAsked } : failed('failed');
    }
    if (mode === 'transcribe') {
      const words = syncWordsOf(answer.words);
      return words ? { ok: true, words } : failed('failed');
    }
    const timed = syncLinesOf(answer.lines, lines.length);
    return timed ? { ok: true, lines: timed } : failed('failed');
  }

  const isAllowed = async (path: string) => sourceAllowed('worship-sync', path);

  return async function worshipLyricSync(request: unknown): Promise<LyricSyncAnswer> {
    const input = syncInputOf(request);
    if (!input) return failed('invalid');
    if (isRunning) return failed('busy');
    isRunning = true;
    let dir: string | undefined;
    try {
      if (!(await isAllowed(input.path).catch(() => false))) return failed('invalid');
      await mkdir(intakeTempDir, { recursive: true });
      dir = await mkdtemp(join(intakeTempDir, 'worship-sync-'));
      return await ask(input, dir);
    } catch (error) {
      return failed(errorFailCode(error) === 'space' ? 'space' : 'failed');
    } finally {
      isRunning = false;
      if (dir) await rm(dir, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
    }
  };
}
