// The kinds of things that an AI makes, who makes them, and how a finished film declares them.

/** Every list of providers keeps this order. */
export const AI_PROVIDERS = ['google', 'elevenlabs', 'fal', 'openai'] as const;
export type AiProvider = (typeof AI_PROVIDERS)[number];

export const AI_OPTIONS = {
  image: ['basic', 'pro', 'ultra', 'cheap', 'thumb', 'thumb-one', 'thumb-fix', 'sticker'],
  video: ['4s', '8s', 'pro8s', '5s', '10s'],
  music: ['30s', '60s', 'fit'],
  sfx: ['5s', '10s', 'custom'],
  'voice-clone': ['create'],
  'voice-tts': ['flash'],
  'voice-change': ['sts'],
  dub: ['basic', 'mine', 'premium', 'hd', 'own'],
  comments: ['five'],
  scratch: ['plan', 'voice', 'image', 'image-cheap', 'voice-all', 'voice-part', 'check', 'ask', 'feels'],
} as const;
export type AiKind = keyof typeof AI_OPTIONS;
export const AI_KINDS = Object.keys(AI_OPTIONS) as AiKind[];

/** The type of file that each kind is saved as. Kinds without a row yield no file. */
export const MEDIA_OF: Partial<Record<AiKind, 'image' | 'video' | 'audio'>> = {
  image: 'image',
  video: 'video',
  music: 'audio',
  sfx: 'audio',
  'voice-tts': 'audio',
  'voice-change': 'audio',
  dub: 'audio',
};

/** The provider of each kind when the server names none. Videos have two possible providers, so none is guessed. */
const PROVIDER_OF: Partial<Record<AiKind, AiProvider>> = {
  image: 'google',
  music: 'elevenlabs',
  sfx: 'elevenlabs',
  'voice-clone': 'elevenlabs',
  'voice-tts': 'elevenlabs',
  'voice-change': 'elevenlabs',
  dub: 'google',
  comments: 'google',
};

/** The names of the kinds as they are written into a finished file, in this order. */
export const AI_LABEL_KIND_NAMES = {
  image: 'AI 그림',
  sticker: 'AI 스티커',
  video: 'AI 영상',
  voice: 'AI 목소리',
  dub: '더빙',
  music: 'AI 배경음',
  sfx: 'AI 효과음',
  scratch: '영상 없이 만들기 AI 장면',
} as const;
export type AiLabelKind = keyof typeof AI_LABEL_KIND_NAMES;
export const AI_LABEL_KINDS = Object.keys(AI_LABEL_KIND_NAMES) as AiLabelKind[];

export const providerOf = (value: unknown): AiProvider | undefined =>
  AI_PROVIDERS.find((provider) => provider === value);

/** The provider of an AI-made file: the one that the server named (`said`), else the only one for its kind. */
export const madeProvider = (kind: AiKind, said?: unknown): AiProvider | undefined =>
  providerOf(said) ?? PROVIDER_OF[kind];

export const aiKindOf = (value: unknown): AiKind | undefined => AI_KINDS.find((kind) => kind === value);
export const isOptionOf = (kind: AiKind, option: unknown): option is string =>
  AI_OPTIONS[kind].some((each) => each === option);

/** The longest prompt, in characters. */
export const AI_PROMPT_MAX = 500;
export const MUSIC_SECONDS = { min: 10, max: 180 } as const;
export const SFX_SECONDS = { min: 0.5, max: 5 } as const;
/** The first aspect is the default, and is never sent to the server. */
export const IMAGE_ASPECTS = ['9:16', '1:1', '16:9'] as const;
export type ImageAspect = (typeof IMAGE_ASPECTS)[number];
/** How an AI thumbnail is ordered: three at once, one more, or one changed. Only the thumbnail board uses these. */
export const THUMB_OPTIONS = ['thumb', 'thumb-one', 'thumb-fix'] as const;
/** How many corrections one set of AI thumbnails allows. */
export const THUMB_FIX_MAX = 2;
/** The video lengths for which a request also names its model. */
export const VIDEO_NEW_OPTIONS = ['5s', '10s'] as const;
export const VIDEO_LOOKS = ['quick', 'natural'] as const;
export type VideoLook = (typeof VIDEO_LOOKS)[number];
export const DUB_LIMITS = { lines: 80, characters: 200 } as const;
/** How many stretches of speech a request for another voice may name. */
export const MAX_VOICE_SPANS = 200;

export interface AiMadeRow {
  kind: AiKind;
  provider?: AiProvider;
  /** When the file was made, as ISO text. */
  at: string;
  /** The picture's background was removed on this computer. */
  sticker?: true;
  /** Set only for pictures that certainly show no face. */
  shareConsent?: boolean;
  /** The content of a sound. Pictures and videos are named after theirs. */
  sha1?: string;
  /** Who has ordered the file, and with which words. The prompt is empty if it isn't known any more. */
  order?: { account: string; prompt: string };
}
/** The rows by absolute path of their file, the oldest first. */
export type AiMadeRows = Record<string, AiMadeRow>;
