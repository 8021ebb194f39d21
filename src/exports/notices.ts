import type { Os } from '#platform/types.ts';

export interface FinishedFilms {
  count?: number;
  /** The file that a click on the notice shows in its folder. */
  outputPath?: string;
  /** The folder that a click opens, when the notice isn't about a single file. */
  outputDirectory?: string;
}

/**
 * Shows a notice when films are finished, even if the user is looking at the application. Automatic checks show none.
 */
export function createRenderNotice({
  os,
  productName,
  smokeOutputDir,
}: {
  os: Pick<Os, 'notify' | 'showItem' | 'openPath'>;
  productName: string;
  smokeOutputDir: string | null;
}) {
  return function showShortsRenderNotification({ count = 1, outputPath, outputDirectory }: FinishedFilms) {
    if (smokeOutputDir) return;
    const made = Math.max(1, count || 1);
    const body = `${made > 1 ? `${made}개 ` : ''}쇼츠 렌더링이 완료되었습니다.`;
    os.notify({ title: productName, body }, () => {
      if (outputPath) os.showItem(outputPath);
      else if (outputDirectory) void os.openPath(outputDirectory);
    });
  };
}
