import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { DesktopError } from '#platform/desktop-error.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import type { Core } from '../core.ts';
import { sampleFilm } from './sample-film.ts';
import { headlessModeOf } from './start-args.ts';

/** What the user can do. Without a display nobody reads it. */
const NO_WINDOW: Record<DesktopError['code'] | 'other', string | null> = {
  'no-browser': '창을 띄우려면 Chrome, Chromium, Edge 가운데 하나가 필요해요. 설치한 뒤 다시 켜 주세요.',
  // A system that checks a new browser first lets it start too late, but only once.
  'browser-failed':
    '창을 띄우는 브라우저가 켜지지 않았어요. 한 번 더 켜 보고, 그래도 안 되면 Chrome이나 Edge를 업데이트해 주세요.',
  'no-place': '앱의 데이터를 저장할 수 없어요. 디스크의 남은 자리와 폴더 권한을 확인해 주세요.',
  'no-display': null,
  other: '앱을 켜지 못했어요. 다시 해도 안 되면 새로 설치해 주세요.',
};

/**
 * Ends a run that can't open its window. Prints one line when the reason is known, else the whole error, and then what
 * the user can do. A packaged application has no terminal and shows that in a message box.
 */
export function failToStart(
  { shell, os, brand, args }: Pick<Core, 'shell' | 'os' | 'brand' | 'args'>,
  error: unknown,
): void {
  console.error(error instanceof DesktopError ? error.message : error);
  const text = NO_WINDOW[error instanceof DesktopError ? error.code : 'other'];
  if (text && !headlessModeOf(args)) {
    console.error(text);
    if (shell.isPackaged) os.showLastMessage(brand.displayName, text);
  }
  shell.exit(1);
}

/** Without a display, the application renders the film of the sample video, so that there is something to look at. */
export async function startWithoutWindow(core: Core, error: unknown): Promise<void> {
  const { shell, slots, folders, mediaProbe } = core;
  const noDisplay = error instanceof DesktopError && error.code === 'no-display';
  const sampleDir = folders.getSampleAssetsDir();
  const payload = noDisplay ? await sampleFilm(sampleDir, mediaProbe).catch(() => null) : null;
  if (!payload) return failToStart(core, error);

  console.error(`${(error as Error).message} Rendering the short of the sample video instead …`);
  const folder = folders.shortsTempRoot();
  const path = join(folder, `${sanitizeFileName(payload.candidate?.title)}.mp4`);
  try {
    await mkdir(folder, { recursive: true });
    const { outputPath } = await slots.renderer.renderShortPayloadToFile(payload, path, {
      dropTempDir: true,
    });
    console.log(outputPath);
    shell.exit(0);
  } catch (failure) {
    failToStart(core, failure);
  }
}
