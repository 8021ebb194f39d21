// Logs how the stage draws, to find out why it stays black or stutters on a computer. Active only while local storage
// contains "on" under this key.
const SWITCH_KEY = 'stage-diagnostics';
const TICK_MS = 4000;
const PROBE_SIZE = 4;

interface StageFacts {
  canvas: HTMLCanvasElement;
  video: () => HTMLVideoElement;
  presented: () => number;
  hasTexts: () => boolean;
  report: (message: string) => void;
}

interface StageDiagnostics {
  drawn: number;
  /** Number of frames that failed to draw. */
  errors: number;
  end(): void;
}

/** Average brightness of a picture, from 0 to 255. */
export function meanLuma(
  image: CanvasImageSource,
  probe: CanvasRenderingContext2D | null,
): number | 'none' | 'tainted' {
  if (!probe) return 'none';
  try {
    probe.drawImage(image, 0, 0, PROBE_SIZE, PROBE_SIZE);
    const { data } = probe.getImageData(0, 0, PROBE_SIZE, PROBE_SIZE);
    let sum = 0;
    for (let at = 0; at < data.length; at += 4)
      sum += 0.2126 * data[at]! + 0.7152 * data[at + 1]! + 0.0722 * data[at + 2]!;
    return Math.round(sum / (data.length / 4));
  } catch (error) {
    return (error as DOMException).name === 'SecurityError' ? 'tainted' : 'none';
  }
}

export function createProbe(): CanvasRenderingContext2D | null {
  const canvas = document.createElement('canvas');
  canvas.width = PROBE_SIZE;
  canvas.height = PROBE_SIZE;
  return canvas.getContext('2d', { willReadFrequently: true });
}

/** Returns null when diagnostics are off. */
export function startStageDiagnostics(
  { canvas, video, presented, hasTexts, report }: StageFacts,
  storage: Pick<Storage, 'getItem'>,
): StageDiagnostics | null {
  if (storage.getItem(SWITCH_KEY) !== 'on') return null;
  const probe = createProbe();
  let lost = 0;
  let restored = 0;
  const write = (event: string, facts: object) => report(`stage ${event} ${JSON.stringify(facts)}`);
  const snapshot = () => {
    const playing = video();
    const { totalVideoFrames: decoded, droppedVideoFrames: dropped } = playing.getVideoPlaybackQuality();
    return {
      drawn: self.drawn,
      errors: self.errors,
      presented: presented(),
      decoded,
      dropped,
      lost,
      restored,
      paused: playing.paused,
      ready: playing.readyState,
      at: playing.currentTime,
      canvas: `${canvas.width}x${canvas.height}`,
      videoLuma: meanLuma(playing, probe),
      stageLuma: meanLuma(canvas, probe),
    };
  };
  const onLost = () => {
    lost += 1;
    write('contextlost', { drawn: self.drawn, presented: presented(), at: video().currentTime });
  };
  const onRestored = () => {
    restored += 1;
  };
  canvas.addEventListener('contextlost', onLost);
  canvas.addEventListener('contextrestored', onRestored);
  const timer = setTimeout(() => write('tick', snapshot()), TICK_MS);

  const self: StageDiagnostics = {
    drawn: 0,
    errors: 0,
    end() {
      clearTimeout(timer);
      canvas.removeEventListener('contextlost', onLost);
      canvas.removeEventListener('contextrestored', onRestored);
      write('stop', snapshot());
    },
  };
  const { videoWidth, videoHeight, readyState: ready } = video();
  write('start', {
    video: `${videoWidth}x${videoHeight}`,
    ready,
    dpr: devicePixelRatio,
    caption: hasTexts(),
  });
  return self;
}
