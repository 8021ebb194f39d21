/**
 * Updates yt-dlp. Video sites change often, so that an old version stops working within weeks. Once per run the
 * application looks for a newer version and installs it in the user-data folder. If anything fails, the current copy
 * remains in use.
 */
import { existsSync } from 'node:fs';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import type { YtDlp } from '../yt-dlp.ts';
import { checkInstalled, dropUnverified, installLatest } from './installed-copy.ts';
import { type ReleaseClient, readLatestRelease, tagOf } from './release.ts';

interface SelfUpdateServices extends ReleaseClient, Pick<YtDlp, 'readBinaryVersion' | 'noteVersion'> {
  /** The path of the downloaded copy. */
  targetPath: string;
  resolveMediaBinary: ResolveMediaBinary;
  log: Pick<Console, 'log' | 'warn'>;
}

function getYtDlpAssetName(): string {
  if (process.platform === 'win32') return 'yt-dlp.exe';
  if (process.platform === 'darwin') return 'yt-dlp_macos';
  return process.arch === 'arm64' ? 'yt-dlp_linux_aarch64' : 'yt-dlp_linux';
}

export function createSelfUpdate(services: SelfUpdateServices) {
  const { targetPath, resolveMediaBinary, readBinaryVersion, noteVersion, log } = services;
  /**
   * Whether the downloaded copy was checked. An existing file isn't enough, because a copy that failed its check may be
   * impossible to delete.
   */
  let isChecked = false;
  let running: Promise<void> | undefined;

  const shippedVersion = () => readBinaryVersion(resolveMediaBinary('yt-dlp', { skipUpdatable: true }));

  /**
   * Chooses between the copy from an earlier run and the one that ships with the application. Returns the version in
   * use.
   */
  async function chooseCopy(): Promise<string> {
    if (!existsSync(targetPath)) return shippedVersion();
    const check = await checkInstalled(targetPath);
    if (!check.ok) {
      log.warn(
        `[yt-dlp] 받아 둔 파일의 확인 기록이 없거나 달라서(${check.reason}) 쓰지 않고 치웠어요 — 앱 안 판을 써요`,
      );
    }
    const [fetched, shipped] = await Promise.all([
      check.ok ? readBinaryVersion(targetPath) : '',
      shippedVersion(),
    ]);
    isChecked = fetched !== '' && fetched >= shipped;
    if (isChecked) return fetched;
    await dropUnverified(targetPath);
    return shipped;
  }

  async function update(): Promise<void> {
    const current = await chooseCopy();
    const release = await readLatestRelease(services);
    if (tagOf(release) <= current) return;
    const result = await installLatest({ ...services, release, assetName: getYtDlpAssetName() });
    if (!result.ok) {
      log.warn(`[yt-dlp] 받은 파일을 확인하지 못해 쓰지 않아요(${result.reason}) — 앱 안 판을 그대로 써요`);
      return;
    }
    noteVersion(targetPath, result.version);
    isChecked = true;
    log.log(`yt-dlp updated: ${current || '(알 수 없음)'} → ${result.version}`);
  }

  return {
    /** Updates yt-dlp once per run. Never rejects. */
    ensureLatestYtDlp(): Promise<void> {
      running ??= update().catch(() => {});
      return running;
    },
    updateEnded: async () => running,
    /** The path of the downloaded copy; null until it was checked or installed in this run. */
    checkedYtDlp: () => (isChecked ? targetPath : null),
  };
}
