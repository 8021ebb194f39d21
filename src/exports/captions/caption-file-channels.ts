/** Writes a clip's captions to a subtitle file, and reads subtitle files for the page. */

import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { isSourceFileOrGone } from '#media/source-path.ts';
import type { Os } from '#platform/types.ts';
import { SUBTITLE_IMPORT_MAX_BYTES } from '#shared/limits.ts';
import { readPayloadIn } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageChannelServices } from '#subtitles/stage/stage-channels.ts';
import {
  cuesOfRows,
  serializeSrtSubtitles,
  serializeTxtSubtitles,
  serializeVttSubtitles,
} from '#subtitles/subtitle-files.ts';
import { askOpenPath } from '../open-dialog.ts';
import type { AskSavePath } from '../save-dialog.ts';
import { writeTextFile } from '../text-files.ts';

const FORMATS = {
  srt: { title: 'Save SRT captions', kind: 'SRT 자막', serialize: serializeSrtSubtitles },
  vtt: { title: 'Save WebVTT captions', kind: 'WebVTT 자막', serialize: serializeVttSubtitles },
  txt: { title: 'Save caption text', kind: '자막 글', serialize: serializeTxtSubtitles },
};

export type FilmCueServices = Pick<StageChannelServices, 'computeCaptionRows' | 'captionExportOffsetSeconds'>;

interface CaptionFileServices extends FilmCueServices {
  askSavePath: AskSavePath;
  os: Pick<Os, 'openDialog'>;
  documentsDir(): string;
}

/** The clip's captions with the times of its finished film. */
export async function filmCues(services: FilmCueServices, payload: RenderPayload) {
  const { rows } = await services.computeCaptionRows(payload);
  return cuesOfRows(rows, await services.captionExportOffsetSeconds(payload));
}

export function registerCaptionFileChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: CaptionFileServices,
): void {
  handle('qx:shorts:captions:export', async (_event, request) => {
    const extension = request?.format === 'vtt' || request?.format === 'txt' ? request.format : 'srt';
    const { title, kind, serialize } = FORMATS[extension];
    const payload = readPayloadIn(request);
    // Without a source the result would be an empty subtitle file that looks valid.
    if (!(await isSourceFileOrGone(payload.videoPath))) throw new Error('Video path is required');
    const cues = await filmCues(services, payload);
    const outputPath = await services.askSavePath({
      title,
      kind,
      extension,
      dir: services.documentsDir(),
      nameIn: () => `captions.${extension}`,
    });
    if (!outputPath) return { ok: false, canceled: true };
    await writeTextFile(outputPath, serialize(cues));
    return { ok: true, outputPath };
  });

  handle('qx:shorts:captions:read-file', async () => {
    const extensions = Object.keys(FORMATS);
    const path = await askOpenPath(services.os, {
      title: '자막 파일 고르기',
      filters: [{ name: '자막 파일', extensions }],
    });
    if (!path) return { ok: false, canceled: true };
    const name = basename(path);
    if (!extensions.some((extension) => name.toLowerCase().endsWith(`.${extension}`)))
      return { ok: false, reason: 'unsupported' };
    if ((await stat(path)).size > SUBTITLE_IMPORT_MAX_BYTES) return { ok: false, reason: 'too-large' };
    // Imported only when needed, because the start doesn't use it. Many Korean subtitle files don't use UTF-8.
    const { decodeTextFile } = await import('#kit/decode-text.ts');
    return { ok: true, text: decodeTextFile(await readFile(path)), name };
  });
}
