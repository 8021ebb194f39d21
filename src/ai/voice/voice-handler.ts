/**
 * Requests for voices: cloning the user's voice, speaking text, replacing the voice in the source, and dubbing. The
 * resulting sounds are saved as narrations.
 */
import { createHash } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { copyThrough } from '#kit/atomic-file.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { notSaved } from '#kit/not-saved.ts';
import { rm } from '#kit/patient-files.ts';
import type { ProcessResult } from '#kit/process/run-process.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import { type AiKind, MAX_VOICE_SPANS, madeProvider } from '#shared/ai-kinds.ts';
import { failed } from '#shared/answer.ts';
import { fixedText, roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { isUuid } from '#shared/uuid.ts';
import { getRateAudioFilter } from '#timing/segment-speed.ts';
import type { AiCreateClient, AiFailure, JobAnswer } from '../create/ai-create-client.ts';
import { isListOf, isOneOf, isWithin } from '../create/field-rules.ts';
import { CHANGE_MAX_SECONDS, MAX_DUB_SECONDS } from '../create/pick-create.ts';
import { type DoneJob, reasonOrLate } from '../create/pick-job.ts';
import { NEVER_RECEIVED, newStamp } from '../create/result-files.ts';
import type { AiMadeStore } from '../made/made-store.ts';
import { dubFilter, planDubTrack } from './dub-track.ts';
import { createDubbedLines } from './dubbed-lines.ts';
import type { SpokenVoice, SpokenVoices } from './spoken-voices.ts';
import type { AiVoiceAnswer } from './voice-types.ts';

const CONSENT_MIMES = ['audio/ogg', 'audio/webm', 'audio/mpeg', 'audio/wav', 'audio/mp4'];
const CONSENT_MAX_BYTES = 360 * 1024;
const SAMPLE_INPUT_MAX_BYTES = 40 * 1024 * 1024;
const SAMPLE_SECONDS = { min: 30, max: 120 };
const SAMPLE_MIME = /^(audio|video)\/[a-z0-9.+-]{1,30}$/;
const MAX_TICKET_LENGTH = 2000;
/** How far the clocks of this computer and the server may differ. */
const CLOCK_MS = 10 * 60_000;
/** The steps that make a narration. */
const SOUND_STEPS: readonly unknown[] = ['speak', 'change', 'dub'];
const DUB_OPTIONS = ['mine', 'premium', 'hd', 'own'];
const DUB_FORMAT = ['-ac', '2', '-ar', '44100', '-b:a', '160k'];
/** A changed voice is as loud as the speech that was sent, and no film makes a narration louder. */
const EVENED = 'loudnorm=I=-16:TP=-1.5:LRA=11';

type SoundKind = 'voice-tts' | 'voice-change' | 'dub';
/** `sound` is a temporary file. It is null when ffmpeg has failed. */
type MadeSound =
  | ({ ok: true; sound: string | null; jobIds: string[] } & Pick<
      SpokenVoice,
      'provider' | 'trimmed' | 'heard'
    >)
  | AiFailure;

interface VoiceServices {
  client: AiCreateClient;
  ledger: Pick<Ledger, 'end' | 'open' | 'noteFetched'>;
  made: Pick<AiMadeStore, 'put'>;
  spoken: SpokenVoices;
  /** The lines from which dubs are joined. */
  said: SpokenVoices;
  /** Runs ffmpeg. Rejects after any failure. */
  ffmpeg(args: string[]): Promise<ProcessResult>;
  /** Returns how many seconds the sound starts after the picture. */
  soundStart(path: string): Promise<number>;
  ttsDir: string;
  tmpDir(): string;
  /** The path of the project's video; null when the project or the video doesn't exist. */
  projectSource(projectId: unknown): Promise<string | null>;
}

type Body = Readonly<Record<string, unknown>>;
/** Handles one step. Files that it adds to `files` are deleted when it ends in any way. */
type Step = (body: Body, files: string[]) => Promise<AiVoiceAnswer> | AiVoiceAnswer;
export type VoiceHandler = (body: Body) => Promise<AiVoiceAnswer>;

const isTicket = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_TICKET_LENGTH;

/** Searches for invalid characters. Matching the whole text of up to 50 MB could cause a stack overflow. */
const isBase64 = (value: unknown, maxBytes: number): value is string =>
  typeof value === 'string' &&
  isWithin(value.length, 1, Math.ceil((4 * maxBytes) / 3) + 8) &&
  !/^=|[^A-Za-z0-9+/=]|=[^=]/.test(value);

interface Span {
  start: number;
  end: number;
}

/** Limits the spans to one minute in total. `cut` tells whether there were more. */
function takeSpans(value: unknown): { spans: Span[]; seconds: number; cut: boolean } | null {
  if (!isListOf(value, 1, MAX_VOICE_SPANS)) return null;
  const spans: Span[] = [];
  let asked = 0;
  for (const span of value) {
    const { start, end } = asRecord(span) ?? {};
    const left = CHANGE_MAX_SECONDS - asked;
    if (isWithin(start, 0, 86_400) && isWithin(end, 0, 86_400) && end > start) {
      if (left > 0) spans.push({ start, end: Math.min(end, start + left) });
      asked += end - start;
    } else if (left > 0) return null;
  }
  const seconds = Math.min(asked, CHANGE_MAX_SECONDS);
  return { spans, seconds, cut: asked > CHANGE_MAX_SECONDS + 1e-6 };
}

function joinFilter(spans: readonly Span[]): string {
  const trims = spans.map(
    ({ start, end }, index) =>
      `[0:a]atrim=${fixedText(start, 3)}:${fixedText(end, 3)},asetpts=PTS-STARTPTS[t${index}];`,
  );
  return `${trims.join('')}${spans.map((_, index) => `[t${index}]`).join('')}concat=n=${spans.length}:v=0:a=1,${EVENED}[out]`;
}

export function createVoiceHandler(services: VoiceServices): VoiceHandler {
  const { client, ledger, made, spoken, said, ffmpeg, soundStart, ttsDir, tmpDir, projectSource } = services;
  const dubbed = createDubbedLines({ client, ledger, said, dir: ttsDir });

  async function tempFile(extension: string, files: string[]): Promise<string> {
    await mkdir(tmpDir(), { recursive: true });
    const path = join(tmpDir(), `voice-${newStamp()}${extension}`);
    files.push(path);
    return path;
  }

  async function toMp3(args: string[], files: string[]): Promise<string | null> {
    const output = await tempFile('.mp3', files);
    return ffmpeg(['-y', ...args, '-f', 'mp3', output]).then(
      () => output,
      () => null,
    );
  }

  const speechOf = (args: string[], maxSeconds: number, files: string[]) =>
    toMp3([...args, '-t', String(maxSeconds), '-ac', '1', '-ar', '44100', '-b:a', '128k'], files);

  const upload = async (mp3: string, use: string) =>
    client.upload({ kind: 'audio', mime: 'audio/mpeg', bytes: await readFile(mp3), use });

  /**
   * Identifies what a source says and when, whatever it shows: a film whose scene gets another picture keeps its sound.
   * Returns null for a source without sound.
   */
  async function soundIdOf(source: string): Promise<string | null> {
    const hashing = ['-i', source, '-map', '0:a:0', '-c', 'copy', '-f', 'hash', '-'];
    const told = await ffmpeg(hashing).catch(() => null);
    return told && `${told.stdout.trim()}@${fixedText(await soundStart(source), 2)}`;
  }

  async function fetchSound(url: unknown, kind: AiKind, { jobId }: DoneJob, files: string[]) {
    const fetched = await client.fetchResult(url, 'audio', { jobId, label: `ai-${kind}` });
    if (fetched.ok) {
      files.push(fetched.path);
      await ledger.noteFetched(jobId);
      return fetched;
    }
    // What can never be received would stand in the way of the next press, which orders another one.
    if (NEVER_RECEIVED.includes(fetched.reason)) await ledger.end(jobId);
    // The reason "failed" would tell the user to check the recording, but here only the download failed.
    return fetched.reason === 'failed' ? failed('late') : fetched;
  }

  async function keepNarration(
    kind: SoundKind,
    key: string,
    { sound, jobIds, provider, trimmed, heard }: Extract<MadeSound, { ok: true }>,
  ): Promise<SpokenVoice | null> {
    const voice = { path: join(ttsDir, `ai-${kind}-${newStamp()}.mp3`), trimmed, heard };
    const { path } = voice;
    try {
      await mkdir(ttsDir, { recursive: true });
      await copyThrough(sound!, path);
      await spoken.add({ key, voice });
    } catch {
      return null;
    }
    const row = { kind, provider: madeProvider(kind, provider), at: new Date().toISOString() };
    await made.put(path, row).catch(notSaved("AI-made voice's label"));
    for (const jobId of jobIds) await client.ack(jobId);
    return voice;
  }

  /** Returns why a request that only fetches can't bring a sound of this kind. Null when one may still arrive. */
  async function whyNoneOpen(kind: SoundKind, { onlyOpen }: Body): Promise<AiFailure | null> {
    if (!onlyOpen || (await ledger.open()).some(({ json }) => json?.kind === kind)) return null;
    return failed((await client.signedIn()) ? 'gone' : 'auth');
  }

  /**
   * Makes a sound, unless this wish already has one on this computer. `besides` names one that the user has heard and
   * wants another one for.
   */
  async function narrate(
    kind: SoundKind,
    wish: unknown,
    body: Body,
    make: () => Promise<MadeSound>,
  ): Promise<AiVoiceAnswer> {
    const key = spoken.keyOf([kind, wish]);
    const known = await spoken.find(key);
    if (known && known.path !== body.besides) return { ok: true, ...known };
    const told = await make();
    if (!told.ok) return told;
    if (!told.sound) return failed('failed');
    const voice = await keepNarration(kind, key, told);
    return voice ? { ok: true, ...voice } : failed('add-failed');
  }

  async function soundFrom(job: JobAnswer, kind: SoundKind, files: string[]) {
    if (!job.ok) return job;
    if (job.status !== 'done' || !job.url) return failed('upstream');
    const fetched = await fetchSound(job.url, kind, job, files);
    return fetched.ok ? { ...fetched, jobId: job.jobId, provider: job.provider } : fetched;
  }

  /** Orders a sound and waits until it is made. */
  async function soundOf(
    asked: { kind: SoundKind; [field: string]: unknown },
    { onlyOpen }: Body,
    wish?: unknown,
  ): Promise<JobAnswer> {
    const job = await client.create(asked, { onlyOpen: onlyOpen === true, wish });
    if (!job.ok) return { ...job, reason: reasonOrLate(job) };
    return job.status === 'done' ? job : client.poll(job.jobId);
  }

  async function askServer(body: Body): Promise<AiVoiceAnswer> {
    const told = await client.voice(body);
    return told.ok ? { ok: true, answer: told.body } : told;
  }

  async function newestVoiceSince(time: number): Promise<unknown> {
    const list = await client.voice({ step: 'list' });
    const voices: unknown[] = list.ok && Array.isArray(list.body.voices) ? list.body.voices : [];
    const madeAt = (voice: unknown) => Date.parse(String(asRecord(voice)?.createdAt));
    return voices
      .filter((voice) => typeof asRecord(voice)?.id === 'string' && madeAt(voice) >= time)
      .sort((a, b) => madeAt(b) - madeAt(a))[0];
  }

  async function makeVoice(asked: Body): Promise<AiVoiceAnswer> {
    const told = await client.voice(asked);
    if (!told.ok) return told;
    const { body, orderedAt = Date.now() } = told;
    if (body.voice) return { ok: true, answer: body };
    // The server has received this order before, and then answers without the voice.
    const voice = await newestVoiceSince(orderedAt - CLOCK_MS);
    return voice ? { ok: true, answer: { ...body, voice, step: 'create' } } : failed('retry');
  }

  const steps: Record<string, Step> = {
    list: ({ step }) => askServer({ step }),
    'consent-start': ({ step }) => askServer({ step }),
    delete: ({ step, voiceId }) => (isUuid(voiceId) ? askServer({ step, voiceId }) : failed('invalid')),

    'consent-check': ({ step, consentId, audioBase64: audio, mime }) =>
      isTicket(consentId) && isOneOf(CONSENT_MIMES, mime) && isBase64(audio, CONSENT_MAX_BYTES)
        ? askServer({ step, consentId, audio, mime })
        : failed('invalid'),

    async create({ step, consentTicket, seconds, mime, sampleBase64 }, files) {
      if (!consentTicket || !isTicket(consentTicket)) return failed('consent');
      const isSample =
        typeof mime === 'string' && SAMPLE_MIME.test(mime) && isBase64(sampleBase64, SAMPLE_INPUT_MAX_BYTES);
      if (!isSample || !isWithin(seconds, SAMPLE_SECONDS.min, SAMPLE_SECONDS.max)) return failed('invalid');
      const recording = await tempFile('.in', files);
      await writeFile(recording, sampleBase64, 'base64');
      const speech = await speechOf(['-i', recording, '-vn'], SAMPLE_SECONDS.max, files);
      const sample = speech ? await upload(speech, consentTicket) : failed('failed');
      if (!sample.ok) return sample;
      return makeVoice({ step, consentTicket, sample: sample.url, mime: 'audio/mpeg', seconds });
    },

    speak(body, files) {
      const { text, voiceId } = body;
      return narrate('voice-tts', [text, voiceId], body, async () => {
        const job = await soundOf({ kind: 'voice-tts', option: 'flash', prompt: text, voiceId }, body);
        const sound = await soundFrom(job, 'voice-tts', files);
        return sound.ok ? { ...sound, sound: sound.path, jobIds: [sound.jobId] } : sound;
      });
    },

    async change(body, files) {
      const { voiceId, projectId } = body;
      const speed = isWithin(body.speed, 0.1, 10) ? body.speed : 1;
      const taken = typeof voiceId === 'string' && takeSpans(body.spans);
      if (!taken) return failed('invalid');
      const source = await projectSource(projectId);
      // The video may come back, for example with its drive. Until then, an ordered voice still has to arrive.
      if (!source)
        return (await whyNoneOpen('voice-change', body)) ?? failed(body.onlyOpen ? 'failed' : 'invalid');
      const { spans, seconds, cut } = taken;
      const soundId = await soundIdOf(source);
      if (!soundId) return (await whyNoneOpen('voice-change', body)) ?? failed('failed');

      const narration = await narrate('voice-change', [voiceId, soundId, spans, speed], body, async () => {
        // Without this, the speech would be sent for nothing.
        const none = await whyNoneOpen('voice-change', body);
        if (none) return none;
        const cutting = ['-i', source, '-filter_complex', joinFilter(spans), '-map', '[out]'];
        const speech = await speechOf(cutting, CHANGE_MAX_SECONDS, files);
        if (!speech) return failed('failed');
        const sent = await upload(speech, `${voiceId} ${body.besides}`);
        if (!sent.ok) return sent;
        const asked = {
          kind: 'voice-change',
          option: 'sts',
          voiceId,
          audio: sent.url,
          seconds: Math.max(0.1, roundTo(seconds, 1)),
        } as const;
        const content = createHash('sha256')
          .update(await readFile(speech))
          .digest('hex');
        const sound = await soundFrom(await soundOf(asked, body, [voiceId, content]), 'voice-change', files);
        if (!sound.ok) return sound;
        const { path, jobId, provider } = sound;
        const tempo = getRateAudioFilter(speed).slice(1);
        const inTime = tempo ? await toMp3(['-i', path, '-filter:a', tempo, '-b:a', '128k'], files) : path;
        return { ok: true, sound: inTime, jobIds: [jobId], provider };
      });
      return 'path' in narration ? { ...narration, cut } : narration;
    },

    async dub(body, files) {
      const { clipSeconds, voiceId, lang, lines } = body;
      const option = isOneOf(DUB_OPTIONS, body.option) ? body.option : 'basic';
      const request = dubbed.requestOf({ kind: 'dub', option, voiceId, dub: { lang, lines } });
      if (!request || !isWithin(clipSeconds, 0.1, MAX_DUB_SECONDS)) return failed('invalid');
      return narrate('dub', [option, voiceId, lang, lines, clipSeconds], body, async () => {
        const told = await dubbed.bring(request, {
          isAnother: body.besides !== undefined,
          onlyOpen: body.onlyOpen === true,
          order: (asked, onlyOpen) => soundOf({ ...asked, kind: 'dub' }, { onlyOpen }),
          fetchSound: (url, job) => fetchSound(url, 'dub', job, files),
        });
        if (!told.ok) return told;
        const { items, trimmed } = planDubTrack(told.lines, clipSeconds);
        const inputs = items.flatMap(({ path }) => ['-i', path]);
        const mixing = ['-filter_complex', dubFilter(items), '-map', '[out]', ...DUB_FORMAT];
        const sound = await toMp3([...inputs, ...mixing], files);
        const heard = items.map(({ at, seconds, tempo, keep }) => ({
          from: at,
          seconds: Math.min(seconds / tempo, keep),
        }));
        return { ok: true, sound, jobIds: told.jobIds, provider: items[0]?.provider, trimmed, heard };
      });
    },
  };

  async function attempt(body: Body): Promise<AiVoiceAnswer> {
    const step = typeof body.step === 'string' && Object.hasOwn(steps, body.step) && steps[body.step];
    if (!step) return failed('invalid');
    const files: string[] = [];
    try {
      return await step(body, files);
    } finally {
      await Promise.allSettled(files.map((file) => rm(file, { force: true })));
    }
  }

  const joinAttempt = createJoinedWork<AiVoiceAnswer>();
  /** A press while a lost voice is being fetched gets that voice, and orders no second one. */
  return async (body) => {
    if (!SOUND_STEPS.includes(body.step)) return attempt(body);
    const key = JSON.stringify({ ...body, onlyOpen: undefined });
    const answer = await joinAttempt(key, () => attempt(body));
    return !answer.ok && answer.reason === 'gone' && !body.onlyOpen ? attempt(body) : answer;
  };
}
