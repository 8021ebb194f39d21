/**
 * Keeps the picked video, and runs one tool on it at a time. The page can name neither the input nor the output file.
 */
import { randomUUID } from 'node:crypto';
import { lstat, stat } from 'node:fs/promises';
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path';
import type { AskerEvent, RegisterHandle } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { askOpenPath } from '#exports/open-dialog.ts';
import type { AskSavePath } from '#exports/save-dialog.ts';
import { causeOf, savingInto } from '#exports/save-failure.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { fileExists, fileSize } from '#kit/file-facts.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { parseProgress } from '#media/ffmpeg/encode-progress.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { asFilmColours, toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { saveThrough } from '#media/place-file.ts';
import type { Os } from '#platform/types.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { TOOLS, type Tool, type ToolOptions, toolLacks } from '#shared/video-tools.ts';
import { placeOfFaces } from './crop-window.ts';
import type { PickedVideo, ToolInput, ToolRequests } from './requests.ts';
import { buildToolArgs, defaultOutputName, normalizeToolOptions, outputExtension } from './tool-args.ts';

const TOOL_DROP_EXTENSIONS = ['.mp4', '.mov', '.m4v', '.webm', '.mkv', '.avi'];
const PATH_MAX = 4096;
const DETAIL_MAX = 300;

export const SAVE_TITLE = '저장할 곳';

interface FreeToolServices {
  os: Pick<Os, 'openDialog' | 'showItem'>;
  askSavePath: AskSavePath;
  probe: Pick<MediaProbe, 'sourceMediaInfo' | 'decodedPicture' | 'sourceColours' | 'fileMarks'>;
  resolveMediaBinary: ResolveMediaBinary;
  createShortsTempDir(): Promise<string>;
  dropRenderTempDir(dir: string): Promise<unknown>;
  findFaces(videoPath: string, durationSeconds: number): Promise<Box[]>;
  /** File that an automatic test picks without a dialog. */
  smokePick?: string;
}

/** The file is small already, so its copy isn't kept. */
class NotSmallerError extends Error {}

interface ToolJob {
  input: ToolInput;
  tool: Tool;
  options: ToolOptions[Tool];
}

const isPlainPath = (path: unknown): path is string =>
  typeof path === 'string' &&
  path.length <= PATH_MAX &&
  !path.includes('\0') &&
  isAbsolute(path) &&
  !path.split(/[\\/]/).includes('..');

/** Recognises the same file under another name, such as a link, or with other capitals on disks that ignore case. */
export async function isSameFile(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all(
    [one, other].map((path) => stat(path, { bigint: true }).catch(() => null)),
  );
  // Some network disks report the number 0 for every file.
  return resolve(one) === resolve(other) || Boolean(a?.ino && a.ino === b?.ino && a.dev === b.dev);
}

export function createFreeTools(services: FreeToolServices) {
  const { os, askSavePath, probe, resolveMediaBinary, findFaces, smokePick } = services;
  const { createShortsTempDir, dropRenderTempDir } = services;
  const toolInputs = new Map<string, ToolInput>();
  const toolOutputs = new Set<string>();
  const knownFaces = new WeakMap<ToolInput, Promise<Box[]>>();
  let toolRun: AbortController | null = null;

  function facesOf(input: ToolInput): Promise<Box[]> {
    const faces = knownFaces.get(input) ?? findFaces(input.path, input.durationSeconds);
    knownFaces.set(input, faces);
    return faces;
  }

  /** The options with the place of the crop, in case the user hasn't chosen one. */
  async function placed(options: ToolOptions[Tool], input: ToolInput): Promise<ToolOptions[Tool]> {
    const { width, height } = input;
    if (!('aspect' in options) || options.place !== undefined || !width || !height) return options;
    return { ...options, place: placeOfFaces(await facesOf(input), width / height, options.aspect) };
  }

  async function acceptToolInput(path: string): Promise<OkAnswer<PickedVideo>> {
    const info = await probe.sourceMediaInfo(path);
    if (!info?.durationSeconds) return failed('unreadable');
    const picture = await probe.decodedPicture(path);
    const facts = {
      durationSeconds: info.durationSeconds,
      hasAudio: info.hasAudio,
      width: info.width,
      height: info.height,
    };
    const hasOddSide = picture !== null && (picture.width % 2 === 1 || picture.height % 2 === 1);
    const pixelAspect =
      picture && info.width && info.height
        ? (info.width * picture.height) / (info.height * picture.width)
        : 1;
    const token = randomUUID();
    const sizeBytes = await fileSize(path);
    toolInputs.clear();
    toolInputs.set(token, { ...facts, path, hasOddSide, pixelAspect });
    return { ok: true, ...facts, token, name: basename(path), sizeBytes };
  }

  async function run(
    event: AskerEvent,
    { input, tool, options }: ToolJob,
    signal: AbortSignal,
  ): Promise<ReturnType<ToolRequests['qx:shorts:tools:run']>> {
    const extension = outputExtension(options);
    const wanted = await askSavePath({
      title: SAVE_TITLE,
      dir: dirname(input.path),
      nameIn: () => defaultOutputName(tool, input.path, options),
      kind: extension.toUpperCase(),
      extension,
    });
    if (!wanted) return { canceled: true };
    if (await isSameFile(input.path, wanted)) return failed('same-file');
    const isNew = !(await fileExists(wanted));

    const finalOptions = await placed(options, input);
    const marks = await probe.fileMarks(input.path);
    const encode = async (output: string, colours: string) => {
      const job = { ...input, input: input.path, output, tool, options: finalOptions, marks, colours };
      const { args, durationSeconds } = buildToolArgs(job);
      await runProcess(resolveMediaBinary('ffmpeg'), args, {
        signal,
        killSignal: 'SIGKILL',
        onStdout(text) {
          const seconds = parseProgress(text);
          if (seconds === null || durationSeconds <= 0) return;
          pushToAsker(event, 'qx:shorts:tools:progress', { ratio: Math.min(1, seconds / durationSeconds) });
        },
      });
      if (tool === 'compress' && (await fileSize(output)) >= (await fileSize(input.path)))
        throw new NotSmallerError();
    };
    const write = async (output: string) => {
      const tempDir = await createShortsTempDir();
      try {
        const cubePath = join(tempDir, 'hdr.cube');
        const colours = await probe.sourceColours(input.path);
        const convert =
          colours && extension !== 'gif'
            ? asFilmColours(colours, cubePath)
            : toDrawingColours(Promise.resolve(colours), cubePath);
        await encode(output, await convert);
      } finally {
        await dropRenderTempDir(tempDir);
      }
    };
    const outputPath = await savingInto(dirname(wanted), saveThrough(wanted, write, isNew));
    toolOutputs.add(outputPath);
    return { ok: true, outputPath, name: basename(outputPath), sizeBytes: await fileSize(outputPath) };
  }

  function cancel(): boolean {
    toolRun?.abort();
    return toolRun !== null;
  }

  function register(handle: RegisterHandle): void {
    handle('qx:shorts:tools:pick', async () => {
      const filters = [{ name: '영상', extensions: TOOL_DROP_EXTENSIONS.map((dotted) => dotted.slice(1)) }];
      const path = smokePick || (await askOpenPath(os, { title: '영상 고르기', filters }));
      return path ? acceptToolInput(path) : { canceled: true };
    });

    handle('qx:shorts:tools:drop', async (_, payload) => {
      const path = payload?.path;
      if (!isPlainPath(path)) return failed('unreadable');
      if (!TOOL_DROP_EXTENSIONS.includes(extname(path).toLowerCase())) return failed('unsupported');
      const entry = await lstat(path).catch(() => null);
      return entry?.isFile() && entry.size > 0 ? acceptToolInput(path) : failed('unreadable');
    });

    handle('qx:shorts:tools:run', async (event, payload) => {
      const input = typeof payload?.token === 'string' && toolInputs.get(payload.token);
      if (!input) return failed('no-input');
      const tool = TOOLS.find((name) => name === payload.tool);
      const options = tool && normalizeToolOptions(tool, payload.options, input);
      if (!options) return failed('invalid');
      const refusal = toolLacks(tool, input) ?? (toolRun && 'busy');
      if (refusal) return failed(refusal);

      // Set before the dialog opens, because a second run could otherwise start meanwhile.
      toolRun = new AbortController();
      const { signal } = toolRun;
      try {
        return await run(event, { input, tool, options }, signal);
      } catch (error) {
        if (signal.aborted) return failed('cancelled');
        if (error instanceof NotSmallerError) return failed('not-smaller');
        const detail = (error instanceof Error ? error.message : '').slice(-DETAIL_MAX);
        return { ...failed('failed'), detail, ...causeOf(error) };
      } finally {
        toolRun = null;
      }
    });

    handle('qx:shorts:tools:faces', async (_, payload) => {
      const input = typeof payload?.token === 'string' && toolInputs.get(payload.token);
      if (!input) return failed('no-input');
      return { ok: true, faces: input.width ? await facesOf(input) : [] };
    });

    handle('qx:shorts:tools:cancel', () => ({ ok: cancel() }));

    handle('qx:shorts:tools:reveal', (_, payload) => {
      const path = payload?.path;
      if (typeof path !== 'string' || !toolOutputs.has(path)) return { ok: false };
      os.showItem(path);
      return { ok: true };
    });
  }

  return { register, toolInputs, toolOutputs, cancel, freeToolBusy: () => toolRun !== null };
}
