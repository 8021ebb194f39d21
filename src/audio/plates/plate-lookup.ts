/**
 * Finds existing plates. A plate is a copy of a source whose music was removed or lowered. Plates aren't made here,
 * because that takes minutes and only happens when the user asks for it.
 */
import { isMemberOf, MUSIC_LEVELS } from '#shared/project/project-types.ts';

interface PlateLookupOptions {
  fingerprintFile: (path: string) => Promise<string>;
  findVoiceOnly: (fingerprint: string) => Promise<string | null>;
  findMusicLevel: (fingerprint: string, level: number) => Promise<string | null>;
}

export function createPlateLookup({ fingerprintFile, findVoiceOnly, findMusicLevel }: PlateLookupOptions) {
  const fingerprintOf = (videoPath: string) => fingerprintFile(videoPath).catch(() => null);
  return {
    async findVoiceOnlyFor(videoPath: string): Promise<string | null> {
      const fingerprint = await fingerprintOf(videoPath);
      return fingerprint && findVoiceOnly(fingerprint);
    },
    async findMusicLevelFor(videoPath: string, level: unknown): Promise<string | null> {
      if (!isMemberOf(MUSIC_LEVELS, level)) return null;
      const fingerprint = await fingerprintOf(videoPath);
      return fingerprint && findMusicLevel(fingerprint, level);
    },
  };
}
