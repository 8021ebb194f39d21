/**
 * The video site changes often, and a yt-dlp goes stale within weeks. So once a run the application looks for a newer
 * one and keeps it in the user-data folder. Whatever fails, the copy that was in use stays in use.
 */
import { existsSync } from 'node:fs';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import type { YtDlp } from '../yt-dlp.ts';
import { checkInstalled, dropUnverified, installLatest } from './installed-copy.ts';
import { type ReleaseClient, readLatestRelease, tagOf } from './release.ts';

interface SelfUpdateServices extends ReleaseClient, Pick<YtDlp, 'readBinaryVersion' | 'noteVersion'> {
  /** Where the fetched copy lies. */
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
  /** That the file exists says nothing: one that failed its check may have been impossible to remove. */
  let isChecked = false;
  let running: Promise<void> | undefined;

  const shippedVersion = () => readBinaryVersion(resolveMediaBinary('yt-dlp', { skipUpdatable: true }));

  /** Decides between the copy of an earlier run and the shipped one, and answers the version that is in use then. */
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
    /** Never fails. */
    ensureLatestYtDlp(): Promise<void> {
      running ??= update().catch(() => {});
      return running;
    },
    updateEnded: async () => running,
    /** Null until the copy was checked or installed in this run. */
    checkedYtDlp: () => (isChecked ? targetPath : null),
  };
}
