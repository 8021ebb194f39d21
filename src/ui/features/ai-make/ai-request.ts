import type { AiFeatures } from '#ai/create/ai-features.ts';
import type { AiCreateBody } from '#ai/create/requests.ts';
import {
  IMAGE_ASPECTS,
  type ImageAspect,
  MUSIC_SECONDS,
  SFX_SECONDS,
  VIDEO_LOOKS,
  type VideoLook,
} from '#shared/ai-kinds.ts';
import { clamp } from '#shared/numbers.ts';

/** The options that the form supports, and the defaults for a server that lists none. */
const OPTIONS = {
  image: { shown: ['basic', 'pro', 'ultra', 'sticker'], plain: ['basic'] },
  video: { shown: ['5s', '10s'], plain: ['5s', '10s'] },
  music: { shown: ['30s', '60s', 'fit'], plain: ['30s', '60s'] },
  sfx: { shown: ['5s', '10s', 'custom'], plain: ['5s', '10s'] },
  comments: { shown: ['five'], plain: ['five'] },
};
export type MakeKind = keyof typeof OPTIONS;

/** How strongly the prompt influences a sound effect. */
const SFX_INFLUENCE = 0.3;
const USUAL_MUSIC_SECONDS = 30;

export interface AiDraft {
  kind: MakeKind;
  prompt: string;
  /** What the comments on a clip are to be about. Words for a picture, or for another clip, say nothing about it. */
  about?: { clipId: string; prompt: string };
  options: Partial<Record<MakeKind, string>>;
  aspect: ImageAspect;
  look: VideoLook;
  vocals: boolean;
  /** Null uses the open clip's length. */
  musicSeconds: number | null;
  sfxSeconds: number;
  tone: string;
}

/** The open clip that the form is for. */
export interface ForClip {
  projectId: string;
  clipId: string;
  seconds: number;
  language?: string;
  /** The prompt that is sent when the user types none. */
  suggestions: Partial<Record<MakeKind, string>>;
}

export const FIRST_DRAFT: AiDraft = {
  kind: 'image',
  prompt: '',
  options: {},
  aspect: '9:16',
  look: 'quick',
  vocals: false,
  musicSeconds: null,
  sfxSeconds: 2,
  tone: 'empathy',
};

/** What the user has typed for this kind. */
export const typedPrompt = ({ kind, prompt, about }: AiDraft, clipId?: string): string =>
  kind !== 'comments' ? prompt : about?.clipId === clipId ? (about?.prompt ?? '') : '';

/** The first model of each style that can start from text alone. */
export const videoModelChoices = ({ video }: AiFeatures) =>
  VIDEO_LOOKS.flatMap((look) => video?.models.find((model) => model.look === look && !model.from) ?? []);

export function videoModelOf(features: AiFeatures, look: VideoLook) {
  const choices = videoModelChoices(features);
  return choices.find((model) => model.look === look) ?? choices[0];
}

export function aiMakeOptions(kind: MakeKind, features: AiFeatures, look: VideoLook = 'quick'): string[] {
  const { shown, plain } = OPTIONS[kind];
  const offered = shown.filter((option) => (features.options?.[kind] ?? plain).includes(option));
  if (kind === 'video')
    return offered.filter((option) => videoModelOf(features, look)?.options.includes(option));
  // "fit" allows any length, so the fixed lengths aren't offered beside it.
  if (offered.includes('fit')) return ['fit'];
  return offered.includes('custom')
    ? ['custom', '10s'].filter((option) => offered.includes(option))
    : offered;
}

export const offeredKinds = (features: AiFeatures) =>
  (Object.keys(OPTIONS) as MakeKind[]).filter(
    (kind) => features.on.includes(kind) && aiMakeOptions(kind, features).length > 0,
  );

export function settledOption({ kind, options, look }: AiDraft, features: AiFeatures): string {
  const offered = aiMakeOptions(kind, features, look);
  return offered.find((option) => option === options[kind]) ?? offered[0] ?? '';
}

/** Returns an empty list when there is nothing to choose. */
export function aspectChoices(option: string, { aspects = [] }: AiFeatures): ImageAspect[] {
  const choices = IMAGE_ASPECTS.filter((aspect, place) => place === 0 || aspects.includes(aspect));
  return option === 'sticker' || choices.length < 2 ? [] : choices;
}

export const musicSecondsOf = ({ musicSeconds }: AiDraft, clipSeconds = USUAL_MUSIC_SECONDS) =>
  clamp(Math.ceil(musicSeconds ?? clipSeconds), MUSIC_SECONDS.min, MUSIC_SECONDS.max);

export function aiAssetRequest(draft: AiDraft, features: AiFeatures, clipSeconds?: number): AiCreateBody {
  const { kind, aspect } = draft;
  const option = settledOption(draft, features);
  const request: AiCreateBody = { kind, option, prompt: draft.prompt.trim() };
  if (kind === 'image' && aspectChoices(option, features).indexOf(aspect) > 0) request.aspect = aspect;
  if (kind === 'video') request.model = videoModelOf(features, draft.look)?.id ?? '';
  if (kind === 'music' && draft.vocals) request.vocals = true;
  if (kind === 'comments') request.tone = draft.tone;
  if (option === 'fit') request.seconds = musicSecondsOf(draft, clipSeconds);
  if (option === 'custom') {
    request.seconds = clamp(draft.sfxSeconds, SFX_SECONDS.min, SFX_SECONDS.max);
    request.influence = SFX_INFLUENCE;
  }
  return request;
}
