import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ChurchDeps } from '../hub/church-deps.ts';
import { type AutoCaptionLine, parseJson3Captions } from './sermon-range.ts';

export type CaptionServices = Pick<ChurchDeps, 'runYtDlp' | 'makeTempDir' | 'removeTempFor'>;

/** Languages of captions that yt-dlp should download. The first one that exists is used. */
export interface CaptionPlan {
  option: string;
  languages: readonly string[];
}

export const AUTOMATIC_KOREAN: CaptionPlan = { option: '--write-auto-subs', languages: ['ko-orig', 'ko'] };

/** Downloads the captions of a link without its video. Returns no lines after any failure. */
export async function fetchLinkCaptions(
  deps: CaptionServices,
  url: string,
  { option, languages }: CaptionPlan,
): Promise<AutoCaptionLine[]> {
  const dir = await deps.makeTempDir().catch(() => null);
  if (!dir) return [];
  try {
    await deps.runYtDlp([
      ...[
        '--no-playlist',
        '--skip-download',
        option,
        '--sub-langs',
        languages.join(),
        '--sub-format',
        'json3',
      ],
      ...['--no-warnings', '--no-progress', '-o', join(dir, 'captions.%(ext)s'), url],
    ]);
    const names = (await readdir(dir)).filter((name) => name.endsWith('.json3'));
    const wanted = languages.map((language) => `captions.${language}.json3`);
    const name = wanted.find((each) => names.includes(each)) ?? names[0];
    return name ? parseJson3Captions(await readFile(join(dir, name), 'utf8')) : [];
  } catch {
    return [];
  } finally {
    await deps.removeTempFor(join(dir, 'captions.json3'));
  }
}
