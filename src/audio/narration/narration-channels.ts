import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { createKeyedQueue } from '#kit/keyed-queue.ts';
import { rm } from '#kit/patient-files.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { MAX_BGM_PREVIEW_BYTES } from '#shared/limits.ts';
import { listOf } from '#shared/record.ts';
import { ttsLangOf } from '#shared/speech.ts';
import type { NarrationFiles } from './narration-files.ts';
import { isStitchName, readRecipe, recipeNameOf } from './narration-stitch.ts';
import type { SpokenSentence } from './requests.ts';
import { speakWithCache, touchNarrationFile } from './tts-cache.ts';
import type { TtsClient } from './tts-client.ts';
import { cacheKeyOf, isSpeakingVoice, ttsRequestOf } from './tts-request.ts';

const MAX_KEPT_PATHS = 41;

export type Speech = ReturnType<typeof createSpeech>;

/**
 * Provides spoken sentences for the panel and for other concerns. `onSpoken` is called when the server had to speak a
 * sentence.
 */
export function createSpeech(client: TtsClient, onSpoken: (seconds: number) => void) {
  const { inTurn } = createKeyedQueue();
  return {
    voices: (lang?: unknown) => client.voices(ttsLangOf(lang)),
    sample: async (voice: unknown, lang?: unknown): ReturnType<TtsClient['sample']> =>
      isSpeakingVoice(voice) ? client.sample(voice, ttsLangOf(lang)) : { ok: false },
    /** Checks the given `TtsRequest` and runs it. */
    async speak(asked: unknown): Promise<OkAnswer<SpokenSentence>> {
      const request = ttsRequestOf(asked);
      if (!request) return { ok: false };
      // The user may stop a sentence and ask for another speed. Its sound is then on its way, and serves for both.
      return inTurn(cacheKeyOf({ ...request, speed: 1 }), async () => {
        const answer = await speakWithCache(client, request);
        if (answer.ok && !answer.cached) onSpoken(answer.charged ?? answer.seconds);
        return answer;
      });
    },
  };
}

export function registerNarrationChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { speech, files }: { speech: Speech; files: NarrationFiles },
): void {
  handle('qx:shorts:tts:voices', (_event, payload) => speech.voices(payload?.lang));
  handle('qx:shorts:tts:sample', (_event, payload) => speech.sample(payload?.voice, payload?.lang));
  handle('qx:shorts:tts:speak', (_event, payload) => speech.speak(payload));

  handle('qx:shorts:tts:stitch', async (_event, payload) => {
    const recipe = readRecipe(payload);
    if (!recipe) return failed('invalid');
    if (!recipe.inputs.every(({ path }) => files.isNarrationPathAllowed(path))) return failed('invalid-path');
    const answer = await files.runNarrationStitch(recipe);
    if (!answer.ok) return answer;
    const old = payload?.replaces;
    if (files.isInTtsDir(old) && isStitchName(basename(old)) && basename(old) !== basename(answer.path))
      await rm(old).catch(() => {});
    return { ...answer, seconds: recipe.totalSeconds };
  });

  handle('qx:shorts:tts:keep', (_event, payload) => {
    const asked = listOf(payload?.paths)
      .filter((path) => typeof path === 'string')
      .slice(0, MAX_KEPT_PATHS);
    const kept = asked.filter(files.isNarrationPathAllowed);
    for (const path of kept) touchNarrationFile(path);
    // A track whose file was cleaned away is made again from its recipe.
    for (const path of asked.filter(files.isInTtsDir))
      if (isStitchName(basename(path))) touchNarrationFile(recipeNameOf(path));
    return { ok: true, kept: kept.length };
  });

  // The sound is sent as data, because media addresses don't serve sound files.
  handle('qx:shorts:tts:read', async (_event, payload) => {
    const path = payload?.path;
    await files.ensureNarrationFile(path);
    if (!files.isNarrationPathAllowed(path)) return { ok: false };
    const bytes = await stat(path)
      .then(({ size }) => (size <= MAX_BGM_PREVIEW_BYTES ? readFile(path) : null))
      .catch(() => null);
    const mime = path.endsWith('.m4a') ? 'audio/mp4' : 'audio/mpeg';
    return bytes ? { ok: true, mime, audioBase64: bytes.toString('base64') } : { ok: false };
  });
}
