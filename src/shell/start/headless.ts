/**
 * Runs one job without a window and then ends. The result is the last line on standard output. Errors are written to
 * standard error.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { fileExists } from '#kit/file-facts.ts';
import { ProcessFailure } from '#kit/process/run-process.ts';
import { QUICK_PREVIEW } from '#render/stills/previews.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { Core } from '../core.ts';
import type { HeadlessMode } from './start-args.ts';

const MAX_COMMAND_LENGTH = 6000;
/** Crashed programs on Windows end with larger codes, which are usually written in hexadecimal. */
const LARGEST_PLAIN_CODE = 2 ** 31 - 1;

interface Job {
  core: Core;
  payload: RenderPayload;
  outputPath: string;
}

/** Each mode returns its result line and whether it did what was asked. */
const MODES: Record<HeadlessMode, (job: Job) => Promise<{ line: object; ok: boolean }>> = {
  async render({ core, payload, outputPath }) {
    await mkdir(dirname(outputPath), { recursive: true });
    const quick = core.env.QX_DESKTOP_RENDER_PREVIEW === '1';
    const made = await core.slots.renderer.renderShortPayloadToFile(
      payload,
      outputPath,
      quick ? QUICK_PREVIEW : {},
    );
    const { renderPlanPath, durationSeconds, segmentsCount, outputPath: path } = made;
    const captions = renderPlanPath && join(dirname(renderPlanPath), 'captions.ass');
    const assPath = captions && (await fileExists(captions)) ? captions : null;
    return { line: { outputPath: path, renderPlanPath, assPath, durationSeconds, segmentsCount }, ok: true };
  },

  async thumbnail({ core, payload, outputPath }) {
    const { thumbnails } = core.slots.renderer;
    const line = await thumbnails.exportShortsThumbnail(payload, outputPath);
    return { line, ok: line.ok };
  },

  async 'stage-captions'({ core, payload, outputPath }) {
    const { assText, playRes, timeMap, warnings } = await core.slots.stage.computeStageCaptions(payload);
    await mkdir(dirname(outputPath), { recursive: true });
    await writeFile(outputPath, assText ?? '');
    const spans = timeMap.spans.length;
    return {
      line: { assPath: outputPath, hasCaptions: Boolean(assText), playRes, spans, warnings },
      ok: true,
    };
  },
};

export async function runHeadless(core: Core, mode: HeadlessMode): Promise<void> {
  const { stageCaptionsPath, thumbnailPayloadPath, renderPayloadPath, renderOutPath } = core.args;
  const payloadPath = {
    'stage-captions': stageCaptionsPath,
    thumbnail: thumbnailPayloadPath,
    render: renderPayloadPath,
  }[mode];
  try {
    const payload = readPayload(JSON.parse(await readFile(payloadPath!, 'utf8')));
    // A relative path counts from the folder in which the command was started.
    if (payload.videoPath) payload.videoPath = resolve(payload.videoPath);
    const { line, ok } = await MODES[mode]({ core, payload, outputPath: renderOutPath! });
    console.log(JSON.stringify(line));
    core.shell.exit(ok ? 0 : 1);
  } catch (error) {
    const { cause = error } = error instanceof Error ? error : {};
    const detail = mode === 'render' ? headlessFailureDetail(cause) : '';
    process.stderr.write(`${error instanceof Error ? error.message : error}\n${detail}`);
    core.shell.exit(1);
  }
}

/** Describes how a program failed, since some end without a message. Returns an empty string for other errors. */
function headlessFailureDetail(error: unknown): string {
  if (!(error instanceof ProcessFailure) || !error.command || !('code' in error)) return '';
  const { code, command, args = [] } = error;
  const isLarge = typeof code === 'number' && code > LARGEST_PLAIN_CODE;
  const hex = isLarge ? ` (0x${code.toString(16).toUpperCase()})` : '';
  const written = args.map((arg) => (/[\s;,'"[\]]/.test(arg) ? JSON.stringify(arg) : arg)).join(' ');
  return [
    `[굽기 실패] ${basename(command)} 끝 번호 ${code ?? '없음'}${hex}\n`,
    `[굽기 실패] 명령: ${written.slice(0, MAX_COMMAND_LENGTH)}\n`,
  ].join('');
}
