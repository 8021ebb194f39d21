// Finds out whether the page can play a source. Exported videos aren't affected, because ffmpeg reads more formats.
import { useEffect, useState } from 'react';
import { mediaSrc } from '#shared/media-src.ts';

/** The tracks of a source that the page can't play; null when it plays everything. */
type Unplayed = 'picture' | 'sound' | 'both' | null;

function tracksOf(url: string): Promise<{ picture: boolean; sound: boolean }> {
  const video = document.createElement('video') as HTMLVideoElement & { captureStream(): MediaStream };
  return new Promise<{ picture: boolean; sound: boolean }>((done) => {
    video.onerror = () => done({ picture: false, sound: false });
    // The browser drops a track that it can't decode without reporting an error.
    video.onloadedmetadata = () =>
      done({ picture: video.videoWidth > 0, sound: video.captureStream().getAudioTracks().length > 0 });
    video.preload = 'metadata';
    video.src = mediaSrc(url);
  }).finally(() => {
    video.removeAttribute('src');
    video.load();
  });
}

async function unplayedOf(url: string): Promise<Unplayed> {
  const { picture, sound } = await tracksOf(url);
  const isMute = !sound && (await globalThis.qxDesktop?.media.hasSound({ url }).catch(() => false)) === true;
  if (picture) return isMute ? 'sound' : null;
  return isMute ? 'both' : 'picture';
}

/** Returns null also while the answer isn't known yet. */
export function useUnplayed(url: string | undefined): Unplayed {
  const [known, setKnown] = useState<{ url: string; unplayed: Unplayed } | null>(null);
  useEffect(() => {
    let isWanted = true;
    if (url) void unplayedOf(url).then((unplayed) => isWanted && setKnown({ url, unplayed }));
    return () => {
      isWanted = false;
    };
  }, [url]);
  return known && known.url === url ? known.unplayed : null;
}

export const lacksPicture = (unplayed: Unplayed) => unplayed === 'picture' || unplayed === 'both';
export const lacksSound = (unplayed: Unplayed) => unplayed === 'sound' || unplayed === 'both';
