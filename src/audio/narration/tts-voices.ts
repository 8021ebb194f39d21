// Loads the server's list of voices and a sample of each. Neither requires signing in.
import type { ServerAddress } from '#server/orders/server-paths.ts';
import type { OwnServer } from '#server/own-server.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { asRecord, listOf } from '#shared/record.ts';
import {
  PREMIUM_FEELS,
  PREMIUM_GENDERS,
  PREMIUM_KEY_PATTERN,
  type PremiumVoice,
  type TtsVoice,
  type TtsVoiceList,
  VOICE_KEY_PATTERN,
  VOICE_TIERS,
} from '#shared/speech.ts';
import { isPlausibleMp3 } from './speech-sound.ts';
import { isBaseVoice } from './tts-request.ts';

const LIST_TIMEOUT_MS = 10_000;
const SAMPLE_TIMEOUT_MS = 15_000;
const MAX_SAMPLE_BYTES = 256 * 1024;
const MAX_SAMPLE_CACHE = 256;
const MAX_VOICES = 200;
const MAX_PREMIUM_VOICES = 100;

const versionOf = (value: unknown) => (Number.isInteger(value) && Number(value) > 0 ? Number(value) : null);
const rowsOf = (value: unknown) => listOf(value).map((row) => asRecord(row) ?? {});

function voiceOf({ key, label, tier: told, gender }: Record<string, unknown>): TtsVoice | [] {
  const tier = VOICE_TIERS.find((known) => known === told);
  const isNamed = typeof key === 'string' && typeof label === 'string';
  return isNamed && VOICE_KEY_PATTERN.test(key) && label.length <= 40 && tier
    ? { key, label, tier, gender }
    : [];
}

function premiumOf({ key, label, ...told }: Record<string, unknown>): PremiumVoice | [] {
  const gender = PREMIUM_GENDERS.find((known) => known === told.gender);
  const feel = PREMIUM_FEELS.find((known) => known === told.feel);
  const isNamed = typeof key === 'string' && typeof label === 'string' && label !== '';
  return isNamed && PREMIUM_KEY_PATTERN.test(key) && label.length <= 20 && gender && feel
    ? { key, label, gender, feel }
    : [];
}

/** In all these functions, a missing language means Korean. */
export function createTtsVoices(server: Pick<OwnServer, 'call'>) {
  const listedKeys = new Map<string | undefined, string[]>();
  let sampleVersion: number | null = null;
  let premiumListed = { version: null as number | null, keys: [] as string[] };
  /** Keyed by their address, which contains the version. */
  const samples = new Map<string, string>();

  /** Returns null for a voice that isn't in the latest list. */
  function samplePathOf(voice: string, lang?: string): ServerAddress | null {
    if (PREMIUM_KEY_PATTERN.test(voice)) {
      const { version, keys } = premiumListed;
      return !lang && keys.includes(voice) ? `/shared/voice-samples/premium/v${version}/${voice}.mp3` : null;
    }
    const isKnown = isBaseVoice(voice) ? !lang : listedKeys.get(lang)?.includes(voice);
    if (!sampleVersion || !isKnown) return null;
    return `/api/tts-voices?${new URLSearchParams({ sample: voice, v: `${sampleVersion}`, ...(lang && { lang }) })}`;
  }

  return {
    /** Returns an empty list for every failure. */
    async voices(lang?: string): Promise<TtsVoiceList> {
      const path: ServerAddress = lang
        ? `/api/tts-voices?lang=${encodeURIComponent(lang)}`
        : '/api/tts-voices';
      const answer = await server.call({ path, bearer: 'none', timeoutMs: LIST_TIMEOUT_MS });
      const told = answer.kind === 'ok' && asRecord(answer.body);
      // A server without support for languages returns Korean voices, which are ignored for another language.
      if (!told || (lang && told.lang !== lang)) return { sample: false, voices: [] };

      const voices = rowsOf(told.voices).flatMap(voiceOf).slice(0, MAX_VOICES);
      listedKeys.set(
        lang,
        voices.map(({ key }) => key),
      );
      sampleVersion = versionOf(told.sample);
      const version = lang ? null : versionOf(told.premiumSample);
      const premium = version ? rowsOf(told.premium).flatMap(premiumOf).slice(0, MAX_PREMIUM_VOICES) : [];
      if (!lang) premiumListed = { version, keys: premium.map(({ key }) => key) };
      return {
        sample: sampleVersion !== null,
        voices,
        ...(told.lang === (lang ?? 'ko') && { lang: lang ?? 'ko' }),
        ...(premium.length > 0 && { premium }),
      };
    },

    async sample(voice: string, lang?: string): Promise<OkAnswer<{ audioBase64: string }>> {
      const path = samplePathOf(voice, lang);
      if (!path) return { ok: false };
      const held = samples.get(path);
      if (held) return { ok: true, audioBase64: held };
      const answer = await server.call({
        path,
        bearer: 'none',
        raw: true,
        timeoutMs: SAMPLE_TIMEOUT_MS,
        maxBytes: MAX_SAMPLE_BYTES,
      });
      const bytes = answer.kind === 'ok' && Buffer.from(answer.bytes);
      if (!bytes || !isPlausibleMp3(bytes)) return { ok: false };
      const audioBase64 = bytes.toString('base64');
      samples.set(path, audioBase64);
      if (samples.size > MAX_SAMPLE_CACHE) samples.delete(samples.keys().next().value!);
      return { ok: true, audioBase64 };
    },
  };
}
