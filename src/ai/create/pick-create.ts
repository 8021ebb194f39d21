/** Rebuilds a request with only the fields that its kind and option allow. Null when anything in it is invalid. */
import {
  AI_PROMPT_MAX,
  type AiKind,
  aiKindOf,
  DUB_LIMITS,
  IMAGE_ASPECTS,
  isOptionOf,
  MUSIC_SECONDS,
  SFX_SECONDS,
  THUMB_FIX_MAX,
  THUMB_OPTIONS,
  VIDEO_NEW_OPTIONS,
} from '#shared/ai-kinds.ts';
import { COMMENT_TONES } from '#shared/copy-types.ts';
import { asRecord } from '#shared/record.ts';
import { isUuid } from '#shared/uuid.ts';
import {
  cleaned,
  holds,
  type IsResultUrl,
  isFeelId,
  isLanguageTag,
  isListedVoice,
  isListOf,
  isModelId,
  isOneOf,
  isVoiceKey,
  isWholeWithin,
  isWithin,
  tidied,
} from './field-rules.ts';
import { pickSong, SONG_OPTIONS, type Song } from './pick-song.ts';

/** The largest audio in a request. The server accepts 4 MiB, and other fields need some of that. */
const MAX_SCRATCH_BYTES = 4 * 1024 * 1024 - 4096;
const MAX_RAW_PROMPT = 2000;
const MAX_NOTE = 200;
const MAX_SCENE_LINE = 120;
const MAX_SCENES = 12;
export const MAX_DUB_SECONDS = 36_000;
export const CHANGE_MAX_SECONDS = 60;
const THUMB_ASPECTS = ['16:9', '9:16'];
const SCENE_LANGUAGES = ['ko', 'en', 'ja'];
const DUB_LISTED_OPTIONS = ['basic', 'premium', 'hd'];

export interface DubLine {
  start: number;
  end: number;
  text: string;
}

export interface AiCreateRequest {
  kind: AiKind;
  option: string;
  prompt: string;
  song?: Song;
  scratch?: Record<string, unknown>;
  scratchPlanId?: string;
  feelsBase?: Record<string, unknown>;
  feelIds?: string[];
  voiceLines?: string[];
  vocals?: true;
  voiceId?: string;
  refImage?: string;
  refImages?: string[];
  note?: string;
  aspect?: string;
  /** The id of an earlier request that this one corrects. `fix` is the number of the attempt or of the scene. */
  set?: string;
  fix?: number;
  audio?: string;
  seconds?: number;
  influence?: number;
  model?: string;
  language?: string;
  dub?: { lang: string; lines: DubLine[] };
  tone?: string;
}

type Asked = Record<string, unknown>;
type Fields = Partial<AiCreateRequest>;

interface Asking {
  asked: Asked;
  /** Whether the request has this kind and, if options are given, one of them. */
  is(kind: AiKind, ...options: readonly string[]): boolean;
  isResultUrl: IsResultUrl;
}

/** Returns the fields for the request; null refuses it. */
type Rule = (asking: Asking) => Fields | null;

function pickDub(value: unknown): AiCreateRequest['dub'] | null {
  const { lang, lines } = asRecord(value) ?? {};
  if (!isLanguageTag(lang) || !isListOf(lines, 1, DUB_LIMITS.lines)) return null;
  const good = lines.flatMap((line) => {
    const { start, end, text } = asRecord(line) ?? {};
    const isTimed = isWithin(start, 0, MAX_DUB_SECONDS) && isWithin(end, 0, MAX_DUB_SECONDS) && end > start;
    return isTimed && holds(cleaned(text), DUB_LIMITS.characters) ? { start, end, text: cleaned(text) } : [];
  });
  return good.length === lines.length ? { lang, lines: good } : null;
}

function fitsScratchBody(value: unknown): boolean {
  try {
    return Buffer.byteLength(JSON.stringify(value)) <= MAX_SCRATCH_BYTES;
  } catch {
    return false;
  }
}

function sceneVoice({ voiceId, language }: Asked): Fields | null {
  if (voiceId !== undefined && !isListedVoice(voiceId)) return null;
  if (language !== undefined && !isOneOf(SCENE_LANGUAGES, language)) return null;
  return { voiceId, language };
}

function scriptFields(asked: Asked): Fields | null {
  const scratch = asRecord(asked.scratch);
  return scratch && fitsScratchBody(scratch) ? { scratch } : null;
}

/** Options of spoken scenes that need no prompt. */
const WITHOUT_PROMPT: Record<string, (asked: Asked) => Fields | null> = {
  plan: scriptFields,
  ask: scriptFields,
  feels({ scratchPlanId, feelIds, ...asked }) {
    const [scratch, base] = [asRecord(asked.scratch), asRecord(asked.feelsBase)];
    if (!scratch || !base || !isUuid(scratchPlanId) || !isListOf(base.scenes, 3, MAX_SCENES)) return null;
    if (!isListOf(feelIds, 1, 4) || !feelIds.every(isFeelId) || !fitsScratchBody({ scratch, base }))
      return null;
    return { scratch, scratchPlanId, feelsBase: base, feelIds: [...feelIds] };
  },
  'voice-all'(asked) {
    const voiceLines = isListOf(asked.voiceLines, 1, MAX_SCENES) ? asked.voiceLines.map(tidied) : null;
    if (!voiceLines?.every((line) => isWithin(line.length, 1, MAX_SCENE_LINE))) return null;
    const voice = sceneVoice(asked);
    return voice && { voiceLines, ...voice };
  },
};

const mending = ({ set, fix }: Asked, first: number, last: number) =>
  isUuid(set) && isWholeWithin(fix, first, last) ? { set, fix } : null;

/** The rules in the order in which their fields are sent. */
const RULES: readonly Rule[] = [
  ({ asked: { vocals }, is }) => {
    if (vocals === undefined) return {};
    return is('music') && typeof vocals === 'boolean' ? { vocals: vocals || undefined } : null;
  },
  ({ asked: { voiceId } }) => (voiceId === undefined || isVoiceKey(voiceId) ? { voiceId } : null),
  ({ asked: { refImage }, is, isResultUrl }) => {
    if (refImage === undefined) return is('image', ...THUMB_OPTIONS) || is('scratch', 'check') ? null : {};
    const isTaken = is('image') || is('scratch', 'image', 'check') || is('video', ...VIDEO_NEW_OPTIONS);
    return isTaken && isResultUrl(refImage) ? { refImage } : null;
  },
  ({ asked: { refImages, refImage }, is, isResultUrl }) => {
    if (refImages === undefined) return {};
    const isTaken = is('scratch', 'check') || (is('scratch', 'image') && refImage === undefined);
    return isTaken && isListOf(refImages, 1, 3) && refImages.every(isResultUrl)
      ? { refImages: [...refImages] }
      : null;
  },
  ({ asked: { note, refImage }, is }) => {
    if (note === undefined) return {};
    const isTaken = is('scratch', 'image', 'image-cheap') || (is('video') && refImage !== undefined);
    return isTaken && typeof note === 'string' && note.length <= MAX_NOTE
      ? { note: tidied(note) || undefined }
      : null;
  },
  ({ asked: { aspect }, is }) => {
    if (aspect === undefined) return {};
    if (!is('image') || !isOneOf(is('image', ...THUMB_OPTIONS) ? THUMB_ASPECTS : IMAGE_ASPECTS, aspect))
      return null;
    return aspect === IMAGE_ASPECTS[0] || is('image', 'sticker') ? {} : { aspect };
  },
  ({ asked, is }) => {
    if (is('image', 'thumb-fix')) return mending(asked, 1, THUMB_FIX_MAX);
    if (is('scratch', 'image') && asked.set !== undefined) return mending(asked, 1, 2);
    if (!is('scratch', 'voice-part')) return {};
    return holds(cleaned(asked.prompt), MAX_SCENE_LINE) ? mending(asked, 0, MAX_SCENES - 1) : null;
  },
  ({ asked: { scratchPlanId }, is }) => {
    if (scratchPlanId === undefined && !is('scratch', 'image-cheap')) return {};
    return is('scratch', 'image', 'image-cheap') && isUuid(scratchPlanId) ? { scratchPlanId } : null;
  },
  ({ asked: { audio, seconds, voiceId }, is, isResultUrl }) => {
    if (!is('voice-change')) return {};
    const hasVoice = typeof voiceId === 'string' && !isListedVoice(voiceId.toLowerCase());
    return hasVoice && isResultUrl(audio) && isWithin(seconds, 0.1, CHANGE_MAX_SECONDS)
      ? { audio, seconds }
      : null;
  },
  ({ asked: { seconds }, is }) => {
    if (!is('music', 'fit')) return is('music') && seconds !== undefined ? null : {};
    return isWithin(seconds, MUSIC_SECONDS.min, MUSIC_SECONDS.max)
      ? { seconds: Math.ceil(seconds - 1e-9) }
      : null;
  },
  ({ asked: { seconds, influence }, is }) => {
    if (!is('sfx', 'custom'))
      return is('sfx') && (seconds !== undefined || influence !== undefined) ? null : {};
    if (influence !== undefined && !isWithin(influence, 0, 1)) return null;
    return isWithin(seconds, SFX_SECONDS.min, SFX_SECONDS.max) ? { seconds, influence } : null;
  },
  ({ asked: { model }, is }) => {
    if (!is('video', ...VIDEO_NEW_OPTIONS)) return model === undefined ? {} : null;
    return isModelId(model) ? { model } : null;
  },
  ({ asked, is }) => (is('voice-tts') && !isUuid(asked.voiceId) ? null : {}),
  ({ asked, is }) => (is('scratch', 'voice', 'voice-part') ? sceneVoice(asked) : {}),
  ({ asked, is }) => {
    if (!is('dub')) return {};
    const dub = pickDub(asked.dub);
    return dub && (is('dub', ...DUB_LISTED_OPTIONS) ? isListedVoice : isUuid)(asked.voiceId) ? { dub } : null;
  },
  ({ asked: { tone, language }, is }) => {
    if (!is('comments')) return {};
    return isOneOf(COMMENT_TONES, tone)
      ? { tone, language: isLanguageTag(language) ? language : 'ko' }
      : null;
  },
];

function promptOf(kind: AiKind, value: unknown): string | null {
  const prompt = typeof value === 'string' && value.length <= MAX_RAW_PROMPT ? cleaned(value) : '';
  if (holds(prompt, AI_PROMPT_MAX)) return prompt;
  return kind === 'voice-change' || kind === 'dub' ? kind : null;
}

export function pickCreate(value: unknown, isResultUrl: IsResultUrl): AiCreateRequest | null {
  const asked = asRecord(value) ?? {};
  const kind = aiKindOf(asked.kind);
  const { option } = asked;
  // Voices are cloned by another request.
  if (!kind || kind === 'voice-clone') return null;
  if (kind === 'music' && isOneOf(SONG_OPTIONS, option)) {
    const song = pickSong(asked.song, option);
    return song && { kind, option, prompt: '', song };
  }
  if (!isOptionOf(kind, option)) return null;
  const withoutPrompt = kind === 'scratch' ? WITHOUT_PROMPT[option] : undefined;
  const prompt = withoutPrompt ? '' : promptOf(kind, asked.prompt);
  const is: Asking['is'] = (other, ...options) =>
    other === kind && (options.length === 0 || options.includes(option));
  const parts = withoutPrompt
    ? [withoutPrompt(asked)]
    : RULES.map((rule) => rule({ asked, is, isResultUrl }));
  if (prompt === null || parts.includes(null)) return null;
  return Object.assign({ kind, option, prompt }, ...parts);
}
