/**
 * The sound of a body as one ffmpeg filter text: the source with its enhancement, speed, volume and fades, the
 * music under it and the narration over it. It reads the source from input 0, the music from input 1 and ends in
 * `[a]`. How long the film gets is up to the picture, never to this text.
 */

import type { JoinedSeconds } from '#shared/clocks.ts';
import { BODY_FADE_SECONDS, TITLE_TRANSITION_SECONDS } from '#shared/limits.ts';
import { clamp, finiteNumber, roundTo } from '#shared/numbers.ts';
import { bgmLevel, isMemberOf, type Narration, VOICE_ENHANCEMENTS } from '#shared/project/project-types.ts';
import { getSpedUpDuration, getSpeedAudioFilter } from '#timing/playback-speed.ts';

/**
 * A mix drops the rest of its first sound when that ends, and the loudness filter lets go of its last three seconds
 * only then: without some silence behind them, the last words would be lost.
 */
export const MIX_TAIL_PAD_SECONDS = 5;
const PAD = `apad=pad_dur=${MIX_TAIL_PAD_SECONDS}`;

/** Sums the sounds: sharing the level out among them would turn the voice down as soon as there is music. */
export const MIX =
  'amix=inputs=2:duration=first:dropout_transition=0:normalize=0,alimiter=limit=0.95:level=0';

type VoiceEnhancement = (typeof VOICE_ENHANCEMENTS)[number];

const COMPRESS = 'acompressor=threshold=-20dB:ratio=2.2:attack=8:release=140';
const CLEAR_LOUDNESS = 'loudnorm=I=-15:TP=-1.3:LRA=9';
const LIMIT = 'alimiter=limit=0.95:level=0';
/** The noise filter delays the sound by 25 ms, which are cut off so that the voice stays on the lips. */
const DENOISE = 'afftdn=nr=12:nf=-30:tn=1,atrim=start=0.025,asetpts=PTS-STARTPTS,apad=pad_dur=0.025';
/** Closes the pauses between words. Behind the loudness filter, or it would depend on the recording's level. */
const GATE = 'agate=range=0.06:threshold=0.012:ratio=4:attack=5:release=250';

const ENHANCEMENTS: Readonly<Record<VoiceEnhancement, string>> = {
  off: '',
  standard: `,highpass=f=80,loudnorm=I=-16:TP=-1.5:LRA=11,${LIMIT}`,
  clear: `,highpass=f=100,${COMPRESS},${CLEAR_LOUDNESS},${LIMIT}`,
  clean: `,highpass=f=100,${DENOISE},${COMPRESS},${CLEAR_LOUDNESS},${GATE},${LIMIT}`,
};

/** How the voice lowers the music. */
export const DUCKING = { threshold: 0.025, ratio: 8, releaseMs: 450 } as const;

export interface BgmMix {
  /** What repeats the track until the film ends. */
  loop?: string;
  volume: number;
  gain?: number;
  fade: boolean;
  ducking: boolean;
}

/** What the sound needs to know of the body around it. */
export interface BodySound {
  speed?: unknown;
  voiceEnhancement?: unknown;
  sourceVolume?: unknown;
  fadeIn?: boolean;
  fadeOut?: boolean;
}

const seconds = (value: number) => value.toFixed(2);
const level = (value: number) => value.toFixed(3);

/** Only an explicit "off" turns it off. */
export function normalizeVoiceEnhancementMode(value: unknown): VoiceEnhancement {
  return isMemberOf(VOICE_ENHANCEMENTS, value) ? value : 'standard';
}

function normalizeSourceVolume(value: unknown): number {
  const volume = finiteNumber(value);
  return volume === null || volume < 0 || volume > 2 ? 1 : roundTo(volume, 2);
}

function buildVoiceEnhancementFilter(mode: unknown): string {
  return ENHANCEMENTS[normalizeVoiceEnhancementMode(mode)];
}

export function buildSourceVolumeFilter(value: unknown): string {
  const volume = normalizeSourceVolume(value);
  return volume === 1 ? '' : `,volume=${level(volume)}`;
}

const atLeastHalfSecond = (length: number) => Math.max(0.5, length || 0);

/** When the end of a body fades out that lasts this long as played. Picture and sound do it together. */
export function bodyFadeOut(length: number): { start: number; duration: number } {
  const whole = atLeastHalfSecond(length);
  const duration = clamp(whole / 3, 0.25, BODY_FADE_SECONDS);
  return { start: whole - duration, duration };
}

export function buildAudioFadeFilter(length: number, { fadeIn, fadeOut }: BodySound): string {
  const { start, duration } = bodyFadeOut(length);
  return [
    fadeIn ? `,afade=t=in:st=0:d=${seconds(TITLE_TRANSITION_SECONDS)}` : '',
    fadeOut ? `,afade=t=out:st=${seconds(start)}:d=${seconds(duration)}` : '',
  ].join('');
}

/** The loudness filter measures three seconds at a time. Given less, it may turn the sound almost off. */
const MIN_LOUDNESS_SECONDS = 3.2;

function sourceSound(bodySeconds: JoinedSeconds, { voiceEnhancement, speed }: BodySound): string {
  const enhancement = buildVoiceEnhancementFilter(voiceEnhancement);
  const enhanced =
    enhancement && bodySeconds < MIN_LOUDNESS_SECONDS
      ? `,apad=whole_dur=${MIN_LOUDNESS_SECONDS}${enhancement},atrim=duration=${bodySeconds.toFixed(3)}`
      : enhancement;
  return `[0:a]asetpts=PTS-STARTPTS${enhanced}${getSpeedAudioFilter(speed)}`;
}

export function buildSourceAudioFilter(bodySeconds: JoinedSeconds, body: BodySound): string {
  const fades = buildAudioFadeFilter(getSpedUpDuration(bodySeconds, body.speed), body);
  return `${sourceSound(bodySeconds, body)}${buildSourceVolumeFilter(body.sourceVolume)}${fades}[a]`;
}

export function getBgmFadeSeconds(length: number, enabled: boolean): number {
  return enabled ? clamp(length / 5, 0.4, 2) : 0;
}

/** The music keeps its own speed and lasts as long as the body as played. */
export function buildBgmAudioFilter(
  inputIndex: number,
  bodySeconds: JoinedSeconds,
  bgm: BgmMix,
  body: BodySound,
): string {
  const length = atLeastHalfSecond(getSpedUpDuration(bodySeconds, body.speed));
  const fade = getBgmFadeSeconds(length, bgm.fade);
  const fades = fade
    ? `,afade=t=in:st=0:d=${seconds(fade)},afade=t=out:st=${seconds(Math.max(0, length - fade))}:d=${seconds(fade)}`
    : '';
  const volume = buildSourceVolumeFilter(body.sourceVolume) || ',volume=1';
  const end = `${MIX}${buildAudioFadeFilter(length, body)}[a]`;
  const parts = [
    `${sourceSound(bodySeconds, body)}${volume}[a0]`,
    `[${inputIndex}:a]${bgm.loop ?? ''}atrim=0:${seconds(length)},asetpts=PTS-STARTPTS,volume=${level(bgmLevel(bgm))}${fades}[bgmraw]`,
  ];
  return bgm.ducking
    ? [
        ...parts,
        '[a0]asplit=2[a0mixraw][a0duckraw]',
        `[a0mixraw]${PAD}[a0mix]`,
        `[a0duckraw]${PAD}[a0duck]`,
        `[bgmraw]${PAD}[bgmpad]`,
        `[bgmpad][a0duck]sidechaincompress=threshold=${DUCKING.threshold}:ratio=${DUCKING.ratio}:attack=35:release=${DUCKING.releaseMs}[bgm]`,
        `[a0mix][bgm]${end}`,
      ].join(';')
    : [...parts, `[a0]${PAD}[a0pad]`, `[a0pad][bgmraw]${end}`].join(';');
}

/** Neither sped up nor ducked nor faded: speech under speech can't be understood. */
function buildNarrationAudioFilter(
  inputIndex: number,
  bodySeconds: JoinedSeconds,
  { from, volume }: Pick<Narration, 'from' | 'volume'>,
  { speed }: BodySound,
): string {
  const length = seconds(atLeastHalfSecond(getSpedUpDuration(bodySeconds, speed)));
  const delay = Math.max(0, Math.round((from || 0) * 1000));
  return (
    `[${inputIndex}:a]atrim=0:${length},asetpts=PTS-STARTPTS,volume=${level(volume)},` +
    `adelay=${delay}|${delay},apad=whole_dur=${length}[narr]`
  );
}

/**
 * Lays another sound over a finished text. `parts` end in the label `over`; `name` is what the sound so far is called
 * from then on.
 */
function mixOver(chain: string, name: string, parts: readonly string[], over: string): string {
  return [
    chain.replace(/\[a\]$/, `[${name}]`),
    ...parts,
    `[${name}]${PAD}[${name}pad]`,
    `[${name}pad][${over}]${MIX}[a]`,
  ].join(';');
}

/** All of it. Without a track there is no music; `bodySeconds` is the length before the clip's speed. */
export function buildAudioFilterChain(
  bodySeconds: JoinedSeconds,
  bgm: BgmMix | null,
  bgmTrack: unknown,
  narration: Pick<Narration, 'from' | 'volume'> | null,
  narrationIndex: number,
  body: BodySound,
): string {
  const base =
    bgm && bgmTrack
      ? buildBgmAudioFilter(1, bodySeconds, bgm, body)
      : buildSourceAudioFilter(bodySeconds, body);
  if (!narration) return base;
  return mixOver(
    base,
    'amain',
    [buildNarrationAudioFilter(narrationIndex, bodySeconds, narration, body)],
    'narr',
  );
}
