// A muted video that is synchronised with the stage's player.

/** A playing video is corrected when it is off by more than this many seconds. */
const DRIFT_SECONDS = 0.2;
/** A paused video must show exactly the right frame. */
const SAME_SECONDS = 1e-3;

export interface SideVideo {
  /** Moves the video to a position in its file. Returns the element when it has that picture. */
  follow(src: string, seconds: number, pace?: number): HTMLVideoElement | null;
  pause(): void;
  /** Length of the file; infinite until it is known. */
  duration(): number;
  /** Whether the page can't show the file's pictures. */
  isUnplayable(): boolean;
  /** Unloads the file. */
  release(): void;
}

/** Calling `follow` without a pace pauses the video. */
export function createSideVideo(onPicture: () => void): SideVideo {
  let video: HTMLVideoElement | null = null;
  let openSrc = '';
  /**
   * The requested position while paused. If it is after the video's end, the element stops earlier, so the actual
   * position can't be compared.
   */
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
        // If the browser refuses to play, the main picture stays on the stage.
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
