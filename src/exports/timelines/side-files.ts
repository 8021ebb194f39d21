/**
 * The subtitle file and the instructions that are saved with a timeline. If they can't be written, the export still
 * succeeds.
 */
import { basename, join } from 'node:path';
import { fitStem, sanitizeFileName } from '#shared/file-name.ts';
import { type SubtitleCue, serializeSrtSubtitles } from '#subtitles/subtitle-files.ts';
import { writeNewBeside, writeTextFile } from '../text-files.ts';
import { README_ENDING } from './ko-readme.ts';

/** The paths of the additional files. One that wasn't written is absent. */
export interface SideFiles {
  captionsPath?: string;
  readmePath?: string;
}

interface SideFileOrder {
  dir: string;
  stem: string;
  cues(): Promise<SubtitleCue[]> | SubtitleCue[];
  readme(captionsFile: string | null): string;
  replacesReadme?: boolean;
  /** A mark for warnings in the log. */
  tag: string;
}

/** Turns a title into the beginning of the export's file names, short enough for the longest of them. */
export const editStemOf = (title: string, fallback: string) =>
  sanitizeFileName(title, { instead: '_', fallback, ending: README_ENDING });

export async function writeSideFiles(order: SideFileOrder): Promise<SideFiles> {
  const pathOf = (ending: string) => join(order.dir, fitStem(order.stem, ending) + ending);
  const readmeAt = (number: string) => pathOf(`${README_ENDING}${number}.txt`);
  const attempt = (write: () => Promise<string | null>) =>
    write().catch((error) => {
      console.warn(`[${order.tag}]`, error);
      return null;
    });

  const captionsPath = await attempt(async () => {
    const cues = await order.cues();
    return cues.length > 0
      ? writeNewBeside((number) => pathOf(`${number}.srt`), serializeSrtSubtitles(cues))
      : null;
  });
  const readmePath = await attempt(async () => {
    const text = order.readme(captionsPath && basename(captionsPath));
    if (!order.replacesReadme) return writeNewBeside(readmeAt, text);
    await writeTextFile(readmeAt(''), text);
    return readmeAt('');
  });
  return { ...(captionsPath && { captionsPath }), ...(readmePath && { readmePath }) };
}
