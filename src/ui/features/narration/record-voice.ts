const SLICE_MS = 250;
/** Bit rate that keeps a spoken consent below the server's size limit. */
const BITS_PER_SECOND = 96_000;

export interface VoiceRecording {
  blob: Blob;
  seconds: number;
}

export interface Recorder {
  stop(): void;
  /** Null when nothing was recorded. */
  done: Promise<VoiceRecording | null>;
}

/**
 * Returns null without a microphone. Stops automatically after `maxSeconds`; `onTick` receives the whole seconds so
 * far.
 */
export async function recordVoice(
  maxSeconds: number,
  onTick: (seconds: number) => void,
): Promise<Recorder | null> {
  const stream = await navigator.mediaDevices?.getUserMedia({ audio: true }).catch(() => null);
  if (!stream) return null;
  const recorder = new MediaRecorder(stream, { audioBitsPerSecond: BITS_PER_SECOND });
  const slices: Blob[] = [];
  const began = performance.now();
  const elapsed = () => Math.min(maxSeconds, (performance.now() - began) / 1000);
  const stop = () => recorder.stop();
  const timer = setInterval(
    () => (elapsed() < maxSeconds ? onTick(Math.floor(elapsed())) : stop()),
    SLICE_MS,
  );

  recorder.ondataavailable = ({ data }) => data.size > 0 && slices.push(data);
  const done = new Promise<VoiceRecording | null>((resolve) => {
    recorder.onstop = () => {
      clearInterval(timer);
      for (const track of stream.getTracks()) track.stop();
      const type = slices[0]?.type.split(';')[0] || 'audio/webm';
      resolve(slices.length > 0 ? { blob: new Blob(slices, { type }), seconds: elapsed() } : null);
    };
  });
  recorder.start(SLICE_MS);
  return { stop, done };
}

export function base64Of(blob: Blob): Promise<string> {
  return new Promise((done) => {
    const reader = new FileReader();
    reader.onloadend = () => done(String(reader.result).split(',')[1] ?? '');
    reader.readAsDataURL(blob);
  });
}
