import type { Os } from '#platform/types.ts';

export interface FinishedFilms {
  count?: number;
  /** Shown in its folder by a click. */
  outputPath?: string;
  /** Opened by a click when there is no single file. */
  outputDirectory?: string;
}

/** Tells that films are finished, whether or not the user looks on. A check's run tells nothing. */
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
    os.notify?.({ title: productName, body }, () => {
      if (outputPath) os.showItem(outputPath);
      else if (outputDirectory) void os.openPath(outputDirectory);
    });
  };
}
