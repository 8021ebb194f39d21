/**
 * Builds the sound of a film as one ffmpeg filter text: the source with its enhancement, speed, volume and fades, with
 * music and narration mixed in. The source is input 0, the music is input 1, and the result has the label `[a]`. The
 * length of the film depends only on the picture, never on this text.
 */

import type { JoinedSeconds, PlayedSeconds } from '#shared/clocks.ts';
import { BODY_FADE_SECONDS, TITLE_TRANSITION_SECONDS } from '#shared/limits.ts';
import { clamp } from '#shared/numbers.ts';
import { bgmLevel, type Narration, type VOICE_ENHANCEMENTS } from '#shared/project/project-types.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import { getSpedUpDuration, getSpeedAudioFilter } from '#timing/playback-speed.ts';

/**
 * Seconds of silence added at the end. When its first input ends, a mix drops what that input still holds. The loudness
 * filter only releases its last three seconds then, so the last words would be lost without this silence.
 */
export const MIX_TAIL_PAD_SECONDS = 5;
const PAD = `apad=pad_dur=${MIX_TAIL_PAD_SECONDS}`;

/** Limits peaks without changing the volume. Without `latency`, the sound would be 5 ms late after each limiter. */
export const LIMIT = 'alimiter=limit=0.95:level=0:latency=1';
/** Adds the sounds without reducing their levels. Otherwise the voice would get quieter as soon as there is music. */
export const MIX = `amix=inputs=2:duration=first:dropout_transition=0:normalize=0,${LIMIT}`;

type VoiceEnhancement = (typeof VOICE_ENHANCEMENTS)[number];

/** How a source becomes as loud as speech. */
interface Lift {
  gain: number;
  /** A start that is this much quieter than the whole clip counts as a pause. */
  pauseDecibels: number;
}

const COMPRESS = 'acompressor=threshold=-20dB:ratio=2.2:attack=8:release=140';

/**
 * The loudness filter takes the first three seconds for speech. Before the first word, that would make the noise of a room
 * as loud as a voice, or leave the voice quiet for half a minute. So the sound is amplified by its `lift` before, and the
 * filter is told that its loudness is right.
 */
function evened(loudness: number, limits: string, lift?: Lift): string {
  const filter = `loudnorm=I=${loudness}:${limits}`;
  if (!lift) return filter;
  const pause = loudness - lift.pauseDecibels;
  return `volume=${level(lift.gain)},${filter}:measured_I=${loudness}:measured_thresh=${pause}`;
}
const clearLoudness = (lift?: Lift) => evened(-15, 'TP=-1.3:LRA=9', lift);
/**
 * With `fo`, the filter takes up to 2 dB more noise away. It delays the sound by 25 ms. They are cut off, so that the
 * voice matches the lips.
 */
const DENOISE = 'afftdn=nr=12:nf=-30:tn=1:fo=2,atrim=start=0.025,asetpts=PTS-STARTPTS,apad=pad_dur=0.025';
/**
 * Mutes the pauses between words. It comes after the loudness filter, because it would otherwise depend on the level of
 * the recording.
 */
const GATE = 'agate=range=0.06:threshold=0.012:ratio=4:attack=5:release=250';

const ENHANCEMENTS: Readonly<Record<VoiceEnhancement, (lift?: Lift) => string>> = {
  off: () => '',
  standard: (lift) => `,highpass=f=80,${evened(-16, 'TP=-1.5:LRA=11', lift)},${LIMIT}`,
  clear: (lift) => `,highpass=f=100,${COMPRESS},${clearLoudness(lift)},${LIMIT}`,
  clean: (lift) => `,highpass=f=100,${DENOISE},${COMPRESS},${clearLoudness(lift)},${GATE},${LIMIT}`,
};

interface Compression {
  threshold: number;
  ratio: number;
  releaseMs: number;
}

/** Determines how the voice lowers the music. At its usual volume music is quiet, and a higher ratio would mute it. */
export const DUCKING: Compression = { threshold: 0.025, ratio: 1.4, releaseMs: 450 };
/**
 * Determines how a narration lowers the source, because two voices of equal loudness can't be understood. The source
 * returns within about a second: later its next words would be lost, and earlier it would be heard between the words of
 * the narration.
 */
export const NARRATED: Compression = { threshold: 0.025, ratio: 4, releaseMs: 1000 };

const compressor = ({ threshold, ratio, releaseMs }: Compression) =>
  `sidechaincompress=threshold=${threshold}:ratio=${ratio}:attack=35:release=${releaseMs}`;

/** The volume of music compares it with speech. Without any, music of usual volume becomes as loud as speech. */
const ALONE = { gain: 7, most: 1.25 };

export const musicLevel = (bgm: Pick<BgmMix, 'volume' | 'gain' | 'isAlone'>): number =>
  bgm.isAlone ? Math.min(ALONE.most, ALONE.gain * bgmLevel(bgm)) : bgmLevel(bgm);

export interface BgmMix {
  /** Filters that repeat the track until the film ends. */
  loop?: string;
  volume: number;
  gain?: number;
  fade: boolean;
  ducking: boolean;
  /** Nothing else is heard in the film. */
  isAlone?: boolean;
}

/** Facts about the film that its sound depends on. */
export interface BodySound {
  speed?: number;
  voiceEnhancement?: VoiceEnhancement;
  /** Absent when the source's loudness is unknown. */
  lift?: Lift;
  sourceVolume?: number;
  fadeIn?: boolean;
  fadeOut?: boolean;
  /** Whether a narration lowers the source. Its sound then has the label `[narrkey]`. */
  isNarrated?: boolean;
  /** Played seconds after the last word. The fade-out takes no more than these. */
  endRest?: PlayedSeconds;
}

const seconds = (value: number) => value.toFixed(2);
const level = (value: number) => value.toFixed(3);

export function buildSourceVolumeFilter(volume = 1): string {
  if (volume === 1) return '';
  return `,volume=${level(volume)}${volume > 1 ? `,${LIMIT}` : ''}`;
}

const atLeastHalfSecond = (length: number) => Math.max(0.5, length || 0);

/** A shorter fade would look like a faulty picture. */
const SHORTEST_FADE_SECONDS = 0.1;

/**
 * Returns the fade-out at the end of a film with this playing length, or null when the last word leaves no time for it.
 * Picture and sound fade together.
 */
export function bodyFadeOut(
  length: PlayedSeconds,
  endRest: PlayedSeconds = length,
): { start: PlayedSeconds; duration: PlayedSeconds } | null {
  const whole = atLeastHalfSecond(length);
  const usual = clamp(whole / 3, 0.25, BODY_FADE_SECONDS);
  const duration = endRest < length ? Math.min(usual, endRest) : usual;
  return duration < SHORTEST_FADE_SECONDS ? null : { start: whole - duration, duration };
}

export function buildAudioFadeFilter(length: number, { fadeIn, fadeOut, endRest }: BodySound): string {
  const out = fadeOut && bodyFadeOut(length, endRest);
  return [
    fadeIn ? `,afade=t=in:st=0:d=${seconds(TITLE_TRANSITION_SECONDS)}` : '',
    out ? `,afade=t=out:st=${seconds(out.start)}:d=${seconds(out.duration)}` : '',
  ].join('');
}

/**
 * The loudness filter measures three seconds at a time, and could make a shorter sound almost silent. So it hears that
 * again and again. With silence after it, the sound would come out up to 10 dB too loud.
 */
const MIN_LOUDNESS_SECONDS = 3.2;
const REPEATED = `aloop=loop=-1:size=${MIN_LOUDNESS_SECONDS * 48000},atrim=duration=${MIN_LOUDNESS_SECONDS}`;

function sourceSound(
  bodySeconds: JoinedSeconds,
  { voiceEnhancement = 'standard', lift, speed }: BodySound,
): string {
  const enhancement = ENHANCEMENTS[voiceEnhancement](lift);
  const enhanced =
    enhancement && bodySeconds < MIN_LOUDNESS_SECONDS
      ? `,${REPEATED}${enhancement},atrim=duration=${bodySeconds.toFixed(3)}`
      : enhancement;
  return `[0:a]asetpts=PTS-STARTPTS${enhanced}${getSpeedAudioFilter(speed)}`;
}

/** Continues the source's sound. */
const lowered = ({ isNarrated }: BodySound) =>
  isNarrated ? `,${PAD}[aown];[aown][narrkey]${compressor(NARRATED)}` : '';

export function buildSourceAudioFilter(bodySeconds: JoinedSeconds, body: BodySound): string {
  const fades = buildAudioFadeFilter(getSpedUpDuration(bodySeconds, body.speed), body);
  const volume = buildSourceVolumeFilter(body.sourceVolume);
  return `${sourceSound(bodySeconds, body)}${volume}${lowered(body)}${fades}[a]`;
}

export function getBgmFadeSeconds(length: number, enabled: boolean): number {
  return enabled ? clamp(length / 5, 0.4, 2) : 0;
}

/** The music keeps its own speed and lasts as long as the film. */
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
    `${sourceSound(bodySeconds, body)}${volume}${lowered(body)}[a0]`,
    `[${inputIndex}:a]${bgm.loop ?? ''}atrim=0:${seconds(length)},asetpts=PTS-STARTPTS,${IN_STEREO},volume=${level(musicLevel(bgm))}${fades}[bgmraw]`,
  ];
  return bgm.ducking
    ? [
        ...parts,
        '[a0]asplit=2[a0mixraw][a0duckraw]',
        `[a0mixraw]${PAD}[a0mix]`,
        `[a0duckraw]${PAD}[a0duck]`,
        `[bgmraw]${PAD}[bgmpad]`,
        `[bgmpad][a0duck]${compressor(DUCKING)}[bgm]`,
        `[a0mix][bgm]${end}`,
      ].join(';')
    : [...parts, `[a0]${PAD}[a0pad]`, `[a0pad][bgmraw]${end}`].join(';');
}

/** Narration isn't sped up, lowered or faded. Instead it lowers the source. */
function buildNarrationAudioFilter(
  inputIndex: number,
  bodySeconds: JoinedSeconds,
  { from, volume }: Pick<Narration, 'from' | 'volume'>,
  { speed }: BodySound,
): string {
  const length = seconds(atLeastHalfSecond(getSpedUpDuration(bodySeconds, speed)));
  const delay = Math.max(0, Math.round((from || 0) * 1000));
  return (
    `[${inputIndex}:a]atrim=0:${length},asetpts=PTS-STARTPTS,${IN_STEREO},volume=${level(volume)},` +
    `adelay=${delay}|${delay},apad=whole_dur=${length},asplit=2[narr][narrkeyraw];[narrkeyraw]${PAD}[narrkey]`
  );
}

/**
 * Adds another sound to a finished filter text. `parts` must end in the label `over`. `name` is the new label of the
 * earlier sound.
 */
function mixOver(chain: string, name: string, parts: readonly string[], over: string): string {
  return [
    chain.replace(/\[a\]$/, `[${name}]`),
    ...parts,
    `[${name}]${PAD}[${name}pad]`,
    `[${name}pad][${over}]${MIX}[a]`,
  ].join(';');
}

/**
 * Returns the complete sound filter. Without a track there is no music. `bodySeconds` is the length before the clip's
 * speed is applied.
 */
export function buildAudioFilterChain(
  bodySeconds: JoinedSeconds,
  bgm: BgmMix | null,
  bgmTrack: unknown,
  narration: Pick<Narration, 'from' | 'volume'> | null,
  narrationIndex: number,
  body: BodySound,
): string {
  const source = { ...body, isNarrated: narration !== null };
  const base =
    bgm && bgmTrack
      ? buildBgmAudioFilter(1, bodySeconds, bgm, source)
      : buildSourceAudioFilter(bodySeconds, source);
  if (!narration) return base;
  return mixOver(
    base,
    'amain',
    [buildNarrationAudioFilter(narrationIndex, bodySeconds, narration, body)],
    'narr',
  );
}
