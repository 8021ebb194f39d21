// Checks requests for the speech server, and names the files of their sounds.
import { createHash } from 'node:crypto';
import { isChurch } from '#shared/edition.ts';
import { asRecord } from '#shared/record.ts';
import {
  MAX_STYLE_TEXT,
  MAX_TTS_TEXT,
  PREMIUM_KEY_PATTERN,
  TTS_SPEEDS,
  TTS_STYLE_KEYS,
  TTS_VOICE_KEYS,
  type TtsRequest,
  ttsLangOf,
  VOICE_KEY_PATTERN,
} from '#shared/speech.ts';

export const isBaseVoice = (voice: string) => TTS_VOICE_KEYS.some((key) => key === voice);

export const isSpeakingVoice = (voice: unknown): voice is string =>
  typeof voice === 'string' &&
  (isBaseVoice(voice) || VOICE_KEY_PATTERN.test(voice) || (!isChurch() && PREMIUM_KEY_PATTERN.test(voice)));

function styleRequestFromPayload({
  style: asked = 'plain',
  styleText = '',
}: Record<string, unknown>): Pick<TtsRequest, 'style' | 'styleText'> | 'invalid' {
  const style = TTS_STYLE_KEYS.find((key) => key === asked);
  if (!style || typeof styleText !== 'string' || styleText.length > MAX_STYLE_TEXT) return 'invalid';
  return { ...(style !== 'plain' && { style }), ...(styleText.trim() && { styleText: styleText.trim() }) };
}

/** Returns null for an invalid request. */
export function ttsRequestOf(value: unknown): TtsRequest | null {
  const payload = asRecord(value) ?? {};
  const { text, voice } = payload;
  const speed = TTS_SPEEDS.find((known) => known === payload.speed);
  const style = styleRequestFromPayload(payload);
  if (typeof text !== 'string' || !text || text.length > MAX_TTS_TEXT) return null;
  if (!isSpeakingVoice(voice) || !speed || style === 'invalid') return null;
  const lang = ttsLangOf(payload.lang);
  return { text, voice, speed, ...(lang && { lang }), ...style };
}

export const hasStyle = ({ style, styleText }: TtsRequest) => Boolean(style || styleText);

export const plainRequestOf = ({ style, styleText, ...plain }: TtsRequest): TtsRequest => plain;

/** The language isn't included, because a listed voice has a different key in each language. */
export function cacheKeyOf(request: TtsRequest): string {
  const { voice, speed, style = '', styleText = '', text } = request;
  const told = hasStyle(request)
    ? JSON.stringify([voice, speed, style, styleText, text])
    : `${voice}|${speed}|${text}`;
  return createHash('sha1').update(told).digest('hex');
}
