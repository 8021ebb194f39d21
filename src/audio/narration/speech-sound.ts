// Handles the two formats of spoken sentences. Voices with a style arrive as WAV, and everything is stored as MP3.
import { randomBytes } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { rm } from '#kit/patient-files.ts';
import { HANG_MS, runProcess } from '#kit/process/run-process.ts';
import { roundTo } from '#shared/numbers.ts';

const WAV_HEADER_BYTES = 44;
const RATE = 24_000;

const tagAt = (bytes: Buffer, at: number, letters = 4) => bytes.toString('latin1', at, at + letters);

/** Whether the file begins with an MP3 tag or frame. */
export const isPlausibleMp3 = (bytes: Buffer) =>
  tagAt(bytes, 0, 3) === 'ID3' || (bytes[0] === 0xff && (bytes[1] ?? 0) >= 0xe0);

export const isPlausibleWav = (bytes: Buffer) =>
  bytes.length >= WAV_HEADER_BYTES && tagAt(bytes, 0) === 'RIFF' && tagAt(bytes, 8) === 'WAVE';

export function wavSecondsOf(bytes: Buffer): number | undefined {
  if (!isPlausibleWav(bytes)) return undefined;
  let byteRate = 0;
  for (let at = 12; at + 8 <= bytes.length; ) {
    const [id, size, body] = [tagAt(bytes, at), bytes.readUInt32LE(at + 4), at + 8];
    if (id === 'fmt ' && body + 12 <= bytes.length) byteRate = bytes.readUInt32LE(body + 8);
    if (id === 'data')
      return byteRate ? roundTo(Math.min(size, bytes.length - body) / byteRate, 3) : undefined;
    at = body + size + (size % 2);
  }
  return undefined;
}

/** Returns silence as a WAV file, in mono with 16 bits per sample. */
export function silentWav(seconds = 0.1): Buffer {
  const length = Math.round(RATE * seconds) * 2;
  const wav = Buffer.alloc(WAV_HEADER_BYTES + length);
  wav.write('RIFF', 0);
  wav.writeUInt32LE(36 + length, 4);
  wav.write('WAVEfmt ', 8);
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20);
  wav.writeUInt16LE(1, 22);
  wav.writeUInt32LE(RATE, 24);
  wav.writeUInt32LE(RATE * 2, 28);
  wav.writeUInt16LE(2, 32);
  wav.writeUInt16LE(16, 34);
  wav.write('data', 36);
  wav.writeUInt32LE(length, 40);
  return wav;
}

/** Returns null for every failure. */
export type ToMp3 = (wav: Buffer) => Promise<Buffer | null>;
/** Makes a stored sound faster or slower at the same pitch. Returns null for every failure. */
export type Retime = (path: string, tempo: number) => Promise<Buffer | null>;

interface Encoder {
  ffmpegPath: () => string;
  dir: string;
}

const temporary = (dir: string, extension: string) =>
  join(dir, `.style-${randomBytes(6).toString('hex')}${extension}`);

async function encode(from: string, form: readonly string[], { ffmpegPath, dir }: Encoder) {
  const to = temporary(dir, '.mp3');
  try {
    await runProcess(
      ffmpegPath(),
      [
        ...['-hide_banner', '-loglevel', 'error', '-nostdin', '-y', '-i', from, '-vn'],
        ...[...form, '-c:a', 'libmp3lame', to],
      ],
      { timeoutMs: HANG_MS, killSignal: 'SIGKILL' },
    );
    const mp3 = await readFile(to);
    return isPlausibleMp3(mp3) ? mp3 : null;
  } catch {
    return null;
  } finally {
    await Promise.allSettled([rm(to)]);
  }
}

export function wavToMp3(encoder: Encoder): ToMp3 {
  return async (wav) => {
    if (!isPlausibleWav(wav)) return null;
    const from = temporary(encoder.dir, '.wav');
    try {
      await mkdir(encoder.dir, { recursive: true });
      await writeFile(from, wav);
      return await encode(from, ['-ac', '1', '-ar', `${RATE}`, '-b:a', '64k'], encoder);
    } catch {
      return null;
    } finally {
      await Promise.allSettled([rm(from)]);
    }
  };
}

/** The sound was compressed before, so it gets more bits than a new one. */
export const retimeMp3 =
  (encoder: Encoder): Retime =>
  (path, tempo) =>
    encode(path, ['-af', `atempo=${tempo}`, '-b:a', '128k'], encoder);
