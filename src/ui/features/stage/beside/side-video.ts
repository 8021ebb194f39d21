// A silent video that keeps step with the stage's player.

/** Further off than this, a playing one is sent to its place. */
const DRIFT_SECONDS = 0.2;
/** A standing one has to show the very frame. */
const SAME_SECONDS = 1e-3;

export interface SideVideo {
  /** Keeps it at a second of its file. Answers the element while it has the picture of that second. */
  follow(src: string, seconds: number, pace?: number): HTMLVideoElement | null;
  pause(): void;
  /** Of its file; endless until that is known. */
  duration(): number;
  /** The page can't show this file's pictures. */
  isUnplayable(): boolean;
  /** Lets go of the file. */
  release(): void;
}

/** `follow` without a pace makes it stand. */
export function createSideVideo(onPicture: () => void): SideVideo {
  let video: HTMLVideoElement | null = null;
  let openSrc = '';
  /** Where it was sent to stand. Asked for a second behind its end, it would never seem to arrive. */
  let parkedAt: number | null = null;

  const release = () => {
    video?.removeAttribute('src');
    video?.load();
    video = null;
    parkedAt = null;
  };
  const open = (src: string) => {
    release();
    const made = Object.assign(document.createElement('video'), {
      muted: true,
      playsInline: true,
      preload: 'auto',
      src,
    });
    for (const name of ['loadedmetadata', 'loadeddata', 'seeked', 'error'])
      made.addEventListener(name, onPicture);
    openSrc = src;
    return made;
  };

  return {
    follow(src, seconds, pace) {
      if (!video || src !== openSrc) video = open(src);
      if (video.readyState < video.HAVE_METADATA || video.seeking) return null;
      const goal = Math.max(0, seconds);
      if (pace === undefined) {
        video.pause();
        if (parkedAt === null || Math.abs(parkedAt - goal) > SAME_SECONDS) video.currentTime = goal;
        parkedAt = goal;
      } else {
        parkedAt = null;
        if (Math.abs(video.currentTime - goal) > DRIFT_SECONDS) video.currentTime = goal;
        if (video.playbackRate !== pace) video.playbackRate = pace;
        // A refused play leaves the main picture on the stage.
        if (video.paused && !video.ended) video.play().catch(() => {});
      }
      return !video.seeking && video.readyState >= video.HAVE_CURRENT_DATA && video.videoWidth > 0
        ? video
        : null;
    },
    pause: () => video?.pause(),
    duration: () => video?.duration || Number.POSITIVE_INFINITY,
    isUnplayable: () =>
      video !== null &&
      (video.error !== null || (video.readyState >= video.HAVE_METADATA && video.videoWidth === 0)),
    release,
  };
}
