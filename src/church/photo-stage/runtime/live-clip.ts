/** Plays a clip in the preview: its small copy runs in a video element that follows the stage's time. */
import { clamp } from '#shared/numbers.ts';
import { STAGE_FPS } from '../plan/stage-plan.ts';
import type { NodeSpec } from '../stage-nodes.ts';

export interface LiveClip {
  proxy: string;
  audible: boolean;
}

/**
 * A playing clip is only corrected when it is off by more than this many seconds, because every seek makes it stutter.
 */
const MAX_DRIFT = 0.25;

export function createLiveClip(node: NodeSpec, { proxy, audible }: LiveClip) {
  const [at, from, len] = ['at', 'from', 'len'].map((name) => Number(node.data![name])) as [
    number,
    number,
    number,
  ];
  const video = Object.assign(document.createElement('video'), {
    muted: !audible,
    preload: 'auto',
    src: proxy,
  });
  video.poster = node.src ?? '';

  /** Resolves when the frame is shown or can't be shown. */
  function seekEnd(): Promise<void> {
    if (video.error || (!video.seeking && video.readyState >= video.HAVE_CURRENT_DATA))
      return Promise.resolve();
    const heard = new AbortController();
    return new Promise((done) => {
      for (const name of ['seeked', 'loadeddata', 'error', 'emptied'])
        video.addEventListener(name, done, heard);
    }).then(() => heard.abort());
  }

  return {
    element: video,
    /** With `playing`, the stage's time continues from here. */
    follow(t: number, playing: boolean): void {
      const last = Math.max(0, len - 1 / STAGE_FPS);
      const runs = playing && t >= at && t - at < last;
      const wanted = from + clamp(t - at, 0, last);
      if (!runs) video.pause();
      else if (video.paused && !video.ended) video.play().catch(() => {});
      const isOff = Math.abs(video.currentTime - wanted) > (runs ? MAX_DRIFT : 0.5 / STAGE_FPS);
      if (isOff && !(playing && video.seeking)) video.currentTime = wanted;
    },
    seekEnd,
    /** Frees the decoder, which a removed video would otherwise keep until garbage collection. */
    release(): void {
      video.removeAttribute('src');
      video.load();
    },
  };
}
