import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { Answer } from '#bridge/contract.ts';
import { failed } from '#shared/answer.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { sampleIdOf } from './sample-list.ts';
import type { QxVideoFile } from './sources/video-file.ts';

const MAX_JSON_BYTES = 512 * 1024;

/**
 * Opens a sample video with its finished transcript, without waiting or using a server. `importVideo` adds the video to
 * the source library like one that the user selected.
 */
export async function openSample(
  sampleDir: string | null,
  wanted: unknown,
  importVideo: (path: string) => Promise<QxVideoFile>,
): Promise<Answer<'qx:shorts:sample:open'>> {
  const id = sampleIdOf(wanted);
  if (!sampleDir || !id) return failed('missing');
  // The transcript is checked first, so that nothing is copied if it is damaged.
  const transcript = await readRecord(join(sampleDir, `${id}-transcript.json`));
  if (!isTranscript(transcript)) return failed('transcript');
  const session = (await readRecord(join(sampleDir, `${id}-session.json`))) ?? { pending: true };
  const file = await importVideo(join(sampleDir, `${id}.mp4`)).catch(() => null);
  if (!file) return failed('video');
  return { ok: true, id, file: { ...file, name: `${id}.mp4` }, transcript, session };
}

async function readRecord(path: string): Promise<unknown> {
  try {
    const { size } = await stat(path);
    return size <= MAX_JSON_BYTES ? asRecord(JSON.parse(await readFile(path, 'utf8'))) : null;
  } catch {
    return null;
  }
}

function isTranscript(value: unknown): value is Transcript {
  const { language, words, sentences } = asRecord(value) ?? {};
  const isFilled = (list: unknown) => Array.isArray(list) && list.length > 0;
  return typeof language === 'string' && isFilled(words) && isFilled(sentences);
}
