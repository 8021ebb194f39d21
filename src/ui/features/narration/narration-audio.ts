// Spoken sound reaches the page as Base64.
import { roundSeconds } from '#shared/project/project-types.ts';

const METADATA_MS = 5000;

/** The caller revokes the address. */
export function narrationAudioUrl(audioBase64: string, type = 'audio/mpeg'): string | undefined {
  try {
    const bytes = Uint8Array.from(atob(audioBase64), (letter) => letter.charCodeAt(0));
    return URL.createObjectURL(new Blob([bytes], { type }));
  } catch {
    return undefined;
  }
}

/** Nothing when the file is gone. The caller revokes the address. */
export async function readNarration(path: string): Promise<string | undefined> {
  const answer = await qxDesktop!.shorts.tts.read({ path }).catch(() => null);
  return answer?.ok ? narrationAudioUrl(answer.audioBase64, answer.mime) : undefined;
}

/** Revokes the address. */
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
