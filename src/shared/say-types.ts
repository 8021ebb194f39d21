// A typed request, read as a list of steps. The page's own rules and the server's interpreter both return these
// records, and both results pass the same check.
import { roundTo } from './numbers.ts';
import { asRecord, isTextUpTo, listOf } from './record.ts';
import { isUuid } from './uuid.ts';

export const SAY_TEXT_MAX = 300;
export const SAY_STEPS_MAX = 4;
/** Longer than the server's own limit of 30 s, so that its error answer still arrives. */
export const SAY_TIMEOUT_MS = 35_000;
export const SAY_TRIM_SECONDS = { min: 0.5, max: 21_600 };
const LEVEL_MAX_PERCENT = 1000;
export const SAY_TIMES_MAX = 4;
export const SAY_SOURCE_TIMES_MAX = 2;
export const SAY_IMAGE_SUBJECT_MAX = 30;
export const SAY_TITLE_FACT = { lines: 3, length: 80 };
const STEP_TEXT_MAX = 500;
const TITLE_MAX = 200;
const CHOICES_MAX = 4;

export const SAY_SPEEDS = [0.5, 0.75, 1, 1.1, 1.25, 1.5, 2] as const;
const SAY_NEAR_TABS = [
  'audio',
  'title',
  'caption',
  'layout',
  'text',
  'layer',
  'effect',
  'transition',
  'clip',
] as const;
const SAY_SIZE_CHANGES = ['up', 'down', 'max', 'min'] as const;
const SAY_SIZE_FACTS = ['max', 'min', 'mid', 'off'] as const;
const SAY_SOURCE_PARTS = ['all', 'music', 'remove'] as const;
const SAY_IMAGE_VIA = ['ai', 'find'] as const;
const SAY_ROTATE_TURNS = ['cw', 'ccw', 'flip', 'side', 'upside', 'mirror'] as const;
const REASONS = ['not', 'how', 'undo', 'amount', 'short', 'split', 'decor', 'more'] as const;
const DIRECTIONS = ['down', 'up'] as const;
const SAY_SOUNDS = ['source', 'bgm', 'sfx'] as const;
/** Words that a question card may not contain: stiff endings, and names of tools and models. */
const SAY_BANNED = /입니다|하세요|합니다|whisper|모델|ffmpeg|렌더/i;

type SaySpeed = (typeof SAY_SPEEDS)[number];
export type SayNearTab = (typeof SAY_NEAR_TABS)[number];
export type SaySizeChange = (typeof SAY_SIZE_CHANGES)[number];
export type SaySizeFact = (typeof SAY_SIZE_FACTS)[number];
export type SayReason = (typeof REASONS)[number];
type SayTurn = (typeof SAY_ROTATE_TURNS)[number];
type NoArgs = Record<never, never>;

export interface SayVolume {
  change: (typeof DIRECTIONS)[number];
  times?: number;
}

/** A volume as the sliders show it. `on` only undoes 0%. */
interface SayLevel {
  sound: (typeof SAY_SOUNDS)[number];
  percent: number | 'on';
  /** The direction that the request named beside the volume. */
  change?: SayVolume['change'];
}

export interface SayArgs {
  'pause-cut': NoArgs;
  'filler-cut': NoArgs;
  'bgm-volume': SayVolume;
  'bgm-add': { size: 'small' | 'normal' };
  'bgm-remove': NoArgs;
  'title-set': { text: string };
  'title-replace': { from: string; to: string };
  'caption-move': { place: 'up' | 'down' | 'middle' };
  noise: NoArgs;
  speed: { speed: SaySpeed };
  'title-size': { change: SaySizeChange };
  'caption-size': { change: SaySizeChange };
  'caption-show': { show: 'on' | 'off' };
  /** `keep` leaves only that many seconds at the edge. */
  'trim-edge': { edge: 'start' | 'end'; seconds: number; mode?: 'keep' };
  'source-volume': SayVolume & { part?: 'music' | 'remove' };
  'image-add': { subject: string; via?: (typeof SAY_IMAGE_VIA)[number] };
  /**
   * `side` and `upside` mean that the picture lies on its side or upside down. A question card then asks how to turn
   * it.
   */
  'source-rotate': { turn: SayTurn };
  'sfx-volume': SayVolume;
  'title-show': { show: 'on' | 'off' };
  /** Played seconds. `keep` leaves only this stretch. */
  'range-cut': { from: number; to: number; mode?: 'keep' };
  'sound-level': SayLevel;
  unknown: { reason?: SayReason };
}
export type SayIntent = keyof SayArgs;

/** A question card for a step that needs the user to choose a value. */
interface SayAsk {
  question: string;
  choices: { value: string; label: string }[];
}

export type SayStep<Intent extends SayIntent = SayIntent> = {
  [Name in Intent]: {
    intent: Name;
    args: SayArgs[Name];
    /** The part of the request that the step was read from. */
    text: string;
    /** The editor's tab that the request concerns. */
    near?: string;
    ask?: SayAsk;
  };
}[Intent];

export interface SayRequest {
  requestId: string;
  text: string;
  language: string;
  facts: {
    titleLines: string[];
    hasBgm: boolean;
    speed: SaySpeed;
    captionY: number | null;
    captionShown?: boolean;
    titleSize?: SaySizeFact;
    captionSize?: SaySizeFact;
    hasSfx?: boolean;
  };
}

export interface SayReply {
  steps: SayStep[];
  near: SayNearTab | null;
}

const isOneOf = <Value>(values: readonly Value[], value: unknown): value is Value =>
  values.includes(value as Value);
const isFilled = (value: unknown, max: number): value is string =>
  isTextUpTo(value, max) && value.trim() !== '';

export const isSaySpeed = (value: unknown) => isOneOf(SAY_SPEEDS, value);
export const isSayNearTab = (value: unknown) => isOneOf(SAY_NEAR_TABS, value);

/** Unifies spaces and case, so that a step's text can be found in the request. */
export const foldSayText = (text: string) => text.normalize('NFC').replace(/\s+/g, ' ').trim();

type Raw = Record<string, unknown>;

function volumeFrom({ change, times }: Raw, max = SAY_TIMES_MAX): SayVolume | null {
  if (!isOneOf(DIRECTIONS, change)) return null;
  if (times === undefined) return { change };
  return typeof times === 'number' && times > 0 && times <= max ? { change, times } : null;
}

const SWITCH = ['on', 'off'] as const;
const showFrom = ({ show }: Raw) => (isOneOf(SWITCH, show) ? { show } : null);
const sizeFrom = ({ change }: Raw) => (isOneOf(SAY_SIZE_CHANGES, change) ? { change } : null);

/** Checks and rebuilds the arguments of each intent; null when they are invalid. */
const SAY_INTENTS: { [Name in SayIntent]: (args: Raw) => SayArgs[Name] | null } = {
  'pause-cut': () => ({}),
  'filler-cut': () => ({}),
  'bgm-volume': volumeFrom,
  'bgm-add': ({ size }) => (size === 'small' || size === 'normal' ? { size } : null),
  'bgm-remove': () => ({}),
  'title-set': ({ text }) => (isFilled(text, TITLE_MAX) ? { text } : null),
  'title-replace': ({ from, to }) =>
    isFilled(from, TITLE_MAX) && isTextUpTo(to, TITLE_MAX) ? { from, to } : null,
  'caption-move': ({ place }) => (place === 'middle' || isOneOf(DIRECTIONS, place) ? { place } : null),
  noise: () => ({}),
  speed: ({ speed }) => (isSaySpeed(speed) ? { speed } : null),
  'title-size': sizeFrom,
  'caption-size': sizeFrom,
  'caption-show': showFrom,
  'trim-edge'({ edge, seconds, mode }) {
    if ((edge !== 'start' && edge !== 'end') || typeof seconds !== 'number') return null;
    if (!(seconds >= SAY_TRIM_SECONDS.min && seconds <= SAY_TRIM_SECONDS.max)) return null;
    if (mode !== undefined && mode !== 'keep') return null;
    return { edge, seconds: roundTo(seconds, 1), ...(mode && { mode }) };
  },
  'source-volume'(args) {
    const volume = volumeFrom(args, SAY_SOURCE_TIMES_MAX);
    const { part = 'all' } = args;
    if (!volume || !isOneOf(SAY_SOURCE_PARTS, part)) return null;
    if (part === 'music' && volume.change !== 'down') return null;
    return part === 'all' ? volume : { ...volume, part };
  },
  'image-add'({ subject, via }) {
    const trimmed = typeof subject === 'string' && subject.trim();
    if (!isFilled(trimmed, SAY_IMAGE_SUBJECT_MAX)) return null;
    if (via === undefined) return { subject: trimmed };
    return isOneOf(SAY_IMAGE_VIA, via) ? { subject: trimmed, via } : null;
  },
  'source-rotate': ({ turn }) => (isOneOf(SAY_ROTATE_TURNS, turn) ? { turn } : null),
  'sfx-volume': volumeFrom,
  'title-show': showFrom,
  'range-cut'({ from, to, mode }) {
    if (typeof from !== 'number' || typeof to !== 'number' || (mode !== undefined && mode !== 'keep'))
      return null;
    const isRange = from >= 0 && to - from >= SAY_TRIM_SECONDS.min && to <= SAY_TRIM_SECONDS.max;
    return isRange ? { from, to, ...(mode && { mode }) } : null;
  },
  'sound-level'({ sound, percent, change }) {
    const isLevel =
      percent === 'on' || (typeof percent === 'number' && percent >= 0 && percent <= LEVEL_MAX_PERCENT);
    if (!isOneOf(SAY_SOUNDS, sound) || !isLevel) return null;
    return { sound, percent, ...(isOneOf(DIRECTIONS, change) && { change }) };
  },
  unknown: ({ reason }) => (isOneOf(REASONS, reason) ? { reason } : {}),
};
const SAY_INTENT_NAMES = Object.keys(SAY_INTENTS) as SayIntent[];
/** What only the page's own rules read. The server doesn't know these steps. */
const LOCAL_INTENTS: readonly SayIntent[] = ['title-show', 'range-cut', 'sound-level', 'unknown'];

/** The argument that the user's choice on a question card fills. */
const SAY_ASK_ARG: { [Name in SayIntent]?: keyof SayArgs[Name] } = {
  'bgm-volume': 'change',
  'bgm-add': 'size',
  'caption-move': 'place',
  speed: 'speed',
  'title-set': 'text',
  'title-replace': 'to',
  'source-volume': 'part',
  'image-add': 'via',
  'source-rotate': 'turn',
};

export const SAY_ROTATE_ANSWERS = { side: ['cw', 'flip', 'ccw'], upside: ['flip', 'mirror'] } as const;

function askFrom(raw: unknown): SayAsk | null {
  const { question, choices } = asRecord(raw) ?? {};
  if (!isFilled(question, 40) || !Array.isArray(choices)) return null;
  const sound = choices.flatMap((choice) => {
    const { value, label } = asRecord(choice) ?? {};
    return isFilled(value, 40) && isFilled(label, 20) ? { value, label } : [];
  });
  return sound.length > 0 ? { question, choices: sound.slice(0, CHOICES_MAX) } : null;
}

export function sayStepFrom(raw: unknown): SayStep | null {
  const { intent, args: given, text, near, ask: card } = asRecord(raw) ?? {};
  if (!isOneOf(SAY_INTENT_NAMES, intent) || !isTextUpTo(text, STEP_TEXT_MAX)) return null;
  const args = SAY_INTENTS[intent](asRecord(given) ?? {});
  const ask = askFrom(card);
  return (
    args && ({ intent, args, text, ...(ask && { ask }), ...(isFilled(near, 20) && { near }) } as SayStep)
  );
}

/** Rejects contradictions such as "lower it, twice as loud". */
function volumeAgrees({ args }: SayStep): boolean {
  const { change, times } = args as Partial<SayVolume>;
  return times === undefined || (change === 'down' ? times < 1 : times > 1);
}

/** The step that results from the user's choice on a question card; null when the choice isn't valid for the step. */
export function sayAskStep(step: SayStep, value: string): SayStep | null {
  const name = SAY_ASK_ARG[step.intent];
  if (!name || (step.intent === 'source-volume' && value === 'music')) return null;
  if (step.intent === 'source-rotate') {
    const { turn } = step.args;
    if ((turn !== 'side' && turn !== 'upside') || !isOneOf(SAY_ROTATE_ANSWERS[turn], value)) return null;
  }
  const { intent, args, text, near } = step;
  const picked = intent === 'speed' ? Number(value) : value;
  const answered = sayStepFrom({ intent, args: { ...args, [name]: picked }, text, near });
  return answered && volumeAgrees(answered) ? answered : null;
}

function mayComeFromServer(step: SayStep): boolean {
  const { ask } = step;
  if (LOCAL_INTENTS.includes(step.intent) || !volumeAgrees(step)) return false;
  if (ask && [ask.question, ...ask.choices.map(({ label }) => label)].some((text) => SAY_BANNED.test(text)))
    return false;
  // Removing the music and mirroring need the user's choice, so they never come from a text alone.
  if (step.intent === 'source-volume') return step.args.part !== 'remove' || ask !== undefined;
  if (step.intent === 'source-rotate') return step.args.turn !== 'mirror';
  return step.intent !== 'image-add' || foldSayText(step.text).includes(foldSayText(step.args.subject));
}

export function cleanSayReply(raw: unknown): SayReply {
  const { steps: given, near } = asRecord(raw) ?? {};
  const steps = listOf(given).flatMap((rawStep) => {
    const step = sayStepFrom(rawStep);
    if (!step || !mayComeFromServer(step)) return [];
    if (!isSayNearTab(step.near)) delete step.near;
    if (!step.ask) return step;
    step.ask.choices = step.ask.choices.filter(({ value }) => sayAskStep(step, value));
    return step.ask.choices.length > 0 ? step : [];
  });
  return { steps: steps.slice(0, SAY_STEPS_MAX), near: isSayNearTab(near) ? near : null };
}

const LANGUAGE = /^[a-z]{2,3}(?:-[a-z\d]{2,8}){0,2}$/i;

export function isSayRequest(value: unknown): value is SayRequest {
  const { requestId, text, language, facts: given } = asRecord(value) ?? {};
  const facts = asRecord(given);
  if (!isUuid(requestId) || !isFilled(text, SAY_TEXT_MAX)) return false;
  if (typeof language !== 'string' || !LANGUAGE.test(language) || !facts) return false;
  const { titleLines, hasBgm, speed, captionY, captionShown, titleSize, captionSize, hasSfx } = facts;
  return (
    Array.isArray(titleLines) &&
    titleLines.length <= SAY_TITLE_FACT.lines &&
    titleLines.every((line) => isTextUpTo(line, SAY_TITLE_FACT.length)) &&
    typeof hasBgm === 'boolean' &&
    isSaySpeed(speed) &&
    [captionShown, hasSfx].every((flag) => flag === undefined || typeof flag === 'boolean') &&
    [titleSize, captionSize].every((size) => size === undefined || isOneOf(SAY_SIZE_FACTS, size)) &&
    (captionY === null || (typeof captionY === 'number' && captionY >= 0 && captionY <= 100))
  );
}

/** The known fields of the page's request; null when it is invalid. */
export function pickSayRequest(body: unknown): SayRequest | null {
  const { requestId, text, language, facts: given } = asRecord(body) ?? {};
  const {
    titleLines,
    hasBgm,
    speed,
    captionY = null,
    captionShown,
    titleSize,
    captionSize,
    hasSfx,
  } = asRecord(given) ?? {};
  const facts = { titleLines, hasBgm, speed, captionY, captionShown, titleSize, captionSize, hasSfx };
  const request = { requestId, text, language, facts };
  return isSayRequest(request) ? request : null;
}
