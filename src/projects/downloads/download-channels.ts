import type { RequestFrame } from '#bridge/request-frame.ts';
import type { DownloadServices } from './download-services.ts';
import { answerDriveDownload } from './drive-requests.ts';
import { answerPeek, answerYouTubeDownload } from './youtube-requests.ts';

/** Their stop is among the source library's channels: it also ends a file that is being taken in. */
export function registerDownloadChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: DownloadServices,
): void {
  handle('qx:shorts:youtube:peek', (_event, payload) => answerPeek(services, payload?.url));
  handle('qx:shorts:download-youtube-video', (event, payload) =>
    answerYouTubeDownload(services, event, payload),
  );
  handle('qx:shorts:download-drive-video', (_event, payload) => answerDriveDownload(services, payload?.url));
}
