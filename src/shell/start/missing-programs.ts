// A package brings no browser and maybe no ffmpeg, and whoever starts it has no terminal to read why it fails.
import { runProcess } from '#kit/process/run-process.ts';
import { DesktopError } from '#platform/desktop-error.ts';
import type { Core } from '../core.ts';

const NO_WINDOW: Partial<Record<DesktopError['code'], string>> = {
  'no-browser': '창을 띄우려면 Chrome이나 Edge가 필요해요. 둘 중 하나를 설치한 뒤 다시 켜 주세요.',
  'browser-failed': '창을 띄우는 브라우저가 켜지지 않았어요. Chrome이나 Edge를 업데이트한 뒤 다시 켜 주세요.',
  'no-place': '앱의 데이터를 저장할 수 없어요. 디스크의 남은 자리와 폴더 권한을 확인해 주세요.',
};
const NO_FFMPEG = '영상을 열고 만들려면 FFmpeg가 필요해요. FFmpeg를 설치한 뒤 앱을 다시 켜 주세요.';

/** Null where no dialog could be shown either. */
export function noWindowText(error: unknown): string | null {
  if (!(error instanceof DesktopError)) return '앱을 켜지 못했어요. 다시 해도 안 되면 새로 설치해 주세요.';
  return NO_WINDOW[error.code] ?? null;
}

/** The application stays open: projects can be looked at without it. */
export async function tellOfMissingFfmpeg({ os, brand, resolveMediaBinary, log }: Core): Promise<void> {
  try {
    for (const program of ['ffprobe', 'ffmpeg'] as const)
      await runProcess(resolveMediaBinary(program), ['-version']);
  } catch (error) {
    if (!['ENOENT', 'EACCES'].includes(String((error as NodeJS.ErrnoException).code))) return;
    log('startup', 'no ffmpeg');
    await os.showMessage(brand.displayName, NO_FFMPEG);
  }
}
