// Lets our server speak a sentence unless its sound is already stored, so that no sentence is paid for twice.
import { existsSync } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { type Patience, untilFinal } from '#kit/patience.ts';
import { rm } from '#kit/patient-files.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { jsonOf } from '#server/http-call.ts';
import { noSpaceError, type OwnServer } from '#server/own-server.ts';
import { failed } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { PREMIUM_KEY_PATTERN, TTS_SPEEDS, type TtsRequest } from '#shared/speech.ts';
import {
  isPlausibleMp3,
  isPlausibleWav,
  type Retime,
  silentWav,
  type ToMp3,
  wavSecondsOf,
} from './speech-sound.ts';
import { cacheKeyOf, hasStyle, plainRequestOf } from './tts-request.ts';
import { createTtsVoices } from './tts-voices.ts';

const TIMEOUT_MS = 65_000;
const MAX_AUDIO_BYTES = 8 * 1024 * 1024;
/** Allows for Base64, which makes four bytes out of three. */
const MAX_ANSWER_BYTES = MAX_AUDIO_BYTES * 1.5;

interface Spoken {
  ok: true;
  path: string;
  cached: boolean;
  /** Unknown for a file that existed already. */
  seconds?: number;
  charged?: number;
  styleFallback?: true;
  premiumFallback?: true;
}
interface Made {
  sound: Buffer;
  spoken: Spoken;
  /** The disk had room later. The next press still gets the length. */
  isWritten?: boolean;
}
type SpeakAnswer = Spoken | { ok: false; reason?: 'space' };

const FAILED = { ok: false } as const;
const MAX_UNKEPT = 40;

interface TtsClientOptions {
  server: Pick<OwnServer, 'call' | 'isConfigured'>;
  dir: string;
  toMp3: ToMp3;
  retime: Retime;
  /** How long sounds wait for room on a full disk. */
  patience?: Patience;
}

export type TtsClient = ReturnType<typeof createTtsClient>;

export function createTtsClient({ server, dir, toMp3, retime, patience }: TtsClientOptions) {
  let mp3Ready = false;
  /** Sounds that were paid for but couldn't be written at once, by the file name of their request. */
  const unkept = new RecentMap<string, Made>(MAX_UNKEPT);
  const hasUnkept = () => [...unkept.values()].some(({ isWritten }) => !isWritten);
  const fileOf = (request: TtsRequest, extension = '.mp3') => join(dir, cacheKeyOf(request) + extension);
  const convert = async (wav: Buffer) => (await toMp3(wav)) ?? toMp3(wav);

  /** Writes the file completely or not at all, because a truncated file would be used for the sentence from then on. */
  async function keep(path: string, content: Buffer | string): Promise<void> {
    await mkdir(dir, { recursive: true });
    await replaceFile(path, content);
  }

  const joinWriting = createJoinedWork<boolean>();
  /** Writes the sounds once the disk has room, so that they outlive the application. */
  const writeUnkept = () =>
    untilFinal(
      async () => {
        for (const made of unkept.values())
          made.isWritten ||= await keep(made.spoken.path, made.sound).then(
            () => true,
            () => false,
          );
        return !hasUnkept();
      },
      Boolean,
      new AbortController().signal,
      patience,
    );

  async function keepSpoken(asked: string, made: Made): Promise<Spoken> {
    unkept.set(asked, made);
    try {
      await keep(made.spoken.path, made.sound);
      unkept.delete(asked);
      return made.spoken;
    } catch (error) {
      void joinWriting('', writeUnkept);
      throw error;
    }
  }

  /** Converts a WAV that was paid for but couldn't be converted earlier. */
  async function convertPending(request: TtsRequest): Promise<SpeakAnswer> {
    const [path, pending] = [fileOf(request), fileOf(request, '.wav')];
    const wav = await readFile(pending);
    const noted = asRecord(jsonOf(await readFile(`${pending}.json`).catch(() => null)))?.seconds;
    const mp3 = await convert(wav);
    if (!mp3) return FAILED;
    await keep(path, mp3);
    await Promise.allSettled([rm(pending), rm(`${pending}.json`)]);
    return { ok: true, path, cached: false, seconds: finiteNumber(noted) ?? wavSecondsOf(wav) };
  }

  async function mp3OfStyled(request: TtsRequest, wav: Buffer, seconds: number): Promise<Buffer | null> {
    if (!isPlausibleWav(wav)) return null;
    const mp3 = await convert(wav);
    if (!mp3) {
      const path = fileOf(request, '.wav');
      await keepSpoken(path, { sound: wav, spoken: { ok: true, path, cached: false } });
      await keep(fileOf(request, '.wav.json'), JSON.stringify({ seconds }));
    }
    return mp3;
  }

  /**
   * Makes the sound from the same sentence at another speed. It gets a name of its own, so that no other speed is made from
   * it and every sound is compressed again only once. Returns null if the sentence hasn't been spoken yet.
   */
  async function retimed(request: TtsRequest): Promise<Spoken | null> {
    const apart = (speed: number) => Math.abs(speed - request.speed);
    const [, ...others] = TTS_SPEEDS.toSorted((one, other) => apart(one) - apart(other));
    for (const speed of others) {
      const spoken = { ...request, speed };
      const path = fileOf(spoken, `-${request.speed}.mp3`);
      if (existsSync(path)) return { ok: true, path, cached: true };
      const mp3 = existsSync(fileOf(spoken)) && (await retime(fileOf(spoken), request.speed / speed));
      if (!mp3) continue;
      await keep(path, mp3);
      return { ok: true, path, cached: true };
    }
    return null;
  }

  async function askServer(request: TtsRequest): Promise<SpeakAnswer> {
    const answer = await server.call({
      path: '/api/tts',
      json: request,
      bearer: 'required',
      timeoutMs: TIMEOUT_MS,
      maxBytes: MAX_ANSWER_BYTES,
    });
    if (answer.kind === 'no-space') throw noSpaceError();
    const spoken = await keepAnswer(request, (answer.kind === 'ok' && asRecord(answer.body)) || {});
    await answer.settle?.();
    return spoken;
  }

  /** Rejects when the disk refuses the sound now. */
  async function keepAnswer(request: TtsRequest, told: Record<string, unknown>): Promise<SpeakAnswer> {
    const seconds = finiteNumber(told.seconds);
    if (typeof told.audioBase64 !== 'string' || seconds === null) return FAILED;
    let sound: Buffer | null = Buffer.from(told.audioBase64, 'base64');
    if (sound.length > MAX_AUDIO_BYTES) return FAILED;

    const styleFallback = told.styleFallback === true && hasStyle(request);
    if (told.audioFormat === 'wav')
      sound = hasStyle(request) && !styleFallback ? await mp3OfStyled(request, sound, seconds) : null;
    if (!sound || !isPlausibleMp3(sound)) return FAILED;

    // A substitute sound is stored under its real voice and style. So the next request for the wanted ones asks the
    // server again.
    const standsIn = told.premiumFallback === true && PREMIUM_KEY_PATTERN.test(request.voice);
    const voice = standsIn ? ['w1', 'm1'].find((base) => base === told.fallbackVoice) : undefined;
    const heard =
      voice || styleFallback ? plainRequestOf({ ...request, voice: voice ?? request.voice }) : request;
    const spoken: Spoken = {
      ok: true,
      path: fileOf(heard),
      seconds,
      charged: finiteNumber(told.charged) ?? undefined,
      cached: false,
      ...(styleFallback && { styleFallback }),
      ...(voice && { premiumFallback: true }),
    };
    return keepSpoken(fileOf(request), { sound, spoken });
  }

  async function speak(request: TtsRequest): Promise<SpeakAnswer> {
    if (!server.isConfigured) return FAILED;
    const path = fileOf(request);
    const waiting = unkept.get(path);
    if (waiting) return keepSpoken(path, waiting);
    if (existsSync(path)) return { ok: true, path, cached: true };
    if (!hasStyle(request)) return (await retimed(request)) ?? askServer(request);
    const pending = fileOf(request, '.wav');
    const unwritten = unkept.get(pending);
    if (unwritten) await keepSpoken(pending, unwritten);
    if (existsSync(pending)) return convertPending(request);
    mp3Ready ||= (await toMp3(silentWav())) !== null;
    if (mp3Ready) return (await retimed(request)) ?? askServer(request);
    const plain = await speak(plainRequestOf(request));
    return plain.ok ? { ...plain, styleFallback: true } : plain;
  }

  return {
    ...createTtsVoices(server),
    /** Whether quitting would lose a sound that was paid for. */
    hasUnkept,
    /** Never rejects. */
    speak: (request: TtsRequest): Promise<SpeakAnswer> =>
      speak(request).catch((error) => (errorFailCode(error) === 'space' ? failed('space') : FAILED)),
  };
}
