import { join } from 'node:path';
import { extractSectionAudio } from '../transcribe-section.ts';
import type { TranscribeSection } from '../types.ts';
import { extractWav } from '../whisper/whisper-runner.ts';

interface SoundRequest {
  videoPath: string;
  /** Null means the whole source. */
  section: TranscribeSection | null;
  tempDir: string;
  signal: AbortSignal;
}

/** Writes the sound of a source, or of a part of it, in the format that whisper needs. */
export async function extractSound(
  ffmpegPath: string,
  { videoPath, section, tempDir, signal }: SoundRequest,
): Promise<string> {
  const source = section
    ? await extractSectionAudio(ffmpegPath, videoPath, section, tempDir, signal)
    : videoPath;
  return extractWav(ffmpegPath, source, join(tempDir, 'audio.wav'), signal);
}
