// Paints single frames of videos, one at a time and all through one hidden element: a strip of many frames must not
// open many decoders.

interface StillSource {
  readonly duration: number;
  currentTime: number;
  /** As of a media element: 2 and more when it has a frame to show. */
  readonly readyState: number;
}

interface StillQueueOptions<Source extends StillSource, Target> {
  /** Opens a video, or answers the one that is open already. */
  open: (url: string) => Source;
  /** Whether the event came in time. */
  waitFor: (source: Source, event: 'loadeddata' | 'seeked') => Promise<boolean>;
  paint: (source: Source, target: Target) => boolean;
  isShown: (target: Target) => boolean;
  /** Lets go of the open video. */
  release: () => void;
  idleMs?: number;
}

const NEAR_SECONDS = 0.04;
/** The last moment of a video often has no frame. */
const END_SECONDS = 0.1;
const HAS_FRAME = 2;

export function createStillQueue<Source extends StillSource, Target>({
  open,
  waitFor,
  paint,
  isShown,
  release,
  idleMs = 3000,
}: StillQueueOptions<Source, Target>) {
  const queue: { url: string; at: number; target: Target; done: (painted: boolean) => void }[] = [];
  let isDraining = false;
  let idle: ReturnType<typeof setTimeout> | undefined;

  const draw = async (url: string, at: number, target: Target): Promise<boolean> => {
    if (!isShown(target)) return false;
    const source = open(url);
    if (source.readyState < HAS_FRAME && !(await waitFor(source, 'loadeddata'))) {
      release();
      return false;
    }
    const end = Number.isFinite(source.duration) ? source.duration - END_SECONDS : at;
    const time = Math.max(0, Math.min(at, end));
    if (Math.abs(source.currentTime - time) > NEAR_SECONDS || source.readyState < HAS_FRAME) {
      const seeked = waitFor(source, 'seeked');
      source.currentTime = time;
      if (!(await seeked)) return false;
    }
    return isShown(target) && paint(source, target);
  };

  const drainStillQueue = async (): Promise<void> => {
    if (isDraining) return;
    isDraining = true;
    clearTimeout(idle);
    for (let next = queue.shift(); next; next = queue.shift()) {
      const { url, at, target, done } = next;
      done(await draw(url, at, target).catch(() => false));
    }
    isDraining = false;
    idle = setTimeout(release, idleMs);
  };

  return {
    /** Whether the frame was painted: not when the target has left the page or wants another frame meanwhile. */
    draw(url: string, at: number, target: Target): Promise<boolean> {
      const earlier = queue.findIndex((request) => request.target === target);
      if (earlier >= 0) queue.splice(earlier, 1)[0]!.done(false);
      const painted = new Promise<boolean>((done) => queue.push({ url, at, target, done }));
      void drainStillQueue();
      return painted;
    },
  };
}
