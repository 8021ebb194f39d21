import type { RequestFrame } from '#bridge/request-frame.ts';
import type { DownloadServices } from './download-services.ts';
import { answerDriveDownload } from './drive-requests.ts';
import { answerPeek, answerYouTubeDownload } from './youtube-requests.ts';

/**
 * Registers the channels for downloads. The channel that stops them belongs to the source library, because it also
 * stops importing a file.
 */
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
