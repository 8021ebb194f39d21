// Reads narration audio, which the page receives as Base64.
import { type AudioLevels, levelsOfSamples } from '#audio/level-curve.ts';
import { roundSeconds } from '#shared/project/project-types.ts';

const METADATA_MS = 5000;

/** Returns an object URL, which the caller must revoke. */
export function narrationAudioUrl(audioBase64: string, type = 'audio/mpeg'): string | undefined {
  try {
    const bytes = Uint8Array.from(atob(audioBase64), (letter) => letter.charCodeAt(0));
    return URL.createObjectURL(new Blob([bytes], { type }));
  } catch {
    return undefined;
  }
}

/** Returns undefined when the file is missing. The caller must revoke the URL. */
export async function readNarration(path: string): Promise<string | undefined> {
  const answer = await qxDesktop!.shorts.tts.read({ path }).catch(() => null);
  return answer?.ok ? narrationAudioUrl(answer.audioBase64, answer.mime) : undefined;
}

/** Decoding for a measurement needs no more than this. */
const MEASURED_HERTZ = 12_000;

/** Returns null when the audio can't be decoded. */
export async function narrationLevelsOf(url: string): Promise<AudioLevels | null> {
  try {
    const bytes = await (await fetch(url)).arrayBuffer();
    const sound = await new OfflineAudioContext(1, 1, MEASURED_HERTZ).decodeAudioData(bytes);
    return levelsOfSamples(sound.getChannelData(0), sound.sampleRate);
  } catch {
    return null;
  }
}

/** Returns the audio's length in seconds and revokes the URL. */
export function audioSecondsOf(url: string | undefined): Promise<number | null> {
  if (!url) return Promise.resolve(null);
  return new Promise((done) => {
    const audio = new Audio();
    const end = () => {
      clearTimeout(timer);
      URL.revokeObjectURL(url);
      done(Number.isFinite(audio.duration) && audio.duration > 0 ? roundSeconds(audio.duration) : null);
    };
    const timer = setTimeout(end, METADATA_MS);
    Object.assign(audio, { preload: 'metadata', onloadedmetadata: end, onerror: end, src: url });
  });
}
