// The events that may leave the computer, with their allowed properties. None of them can contain free text.
import { FAIL_CODES } from '#shared/fail-codes.ts';
import { SOCIAL_PLATFORM_KEYS } from '#shared/limits.ts';
import { asRecord } from '#shared/record.ts';

const COUNT_MAX = 50;
const SECONDS_MAX = 3600;

/** Checks a property's value. Undefined drops the property. */
type Rule<Value> = (value: unknown) => Value | undefined;

const oneOf =
  <const Word>(words: readonly Word[]): Rule<Word> =>
  (value) =>
    words.find((word) => word === value);
const amount =
  (step: number, max: number): Rule<number> =>
  (value) =>
    typeof value === 'number' && Number.isFinite(value) && value >= 0
      ? Math.min(Math.round(value / step) * step, max)
      : undefined;

const EVENTS = {
  app_opened: {},
  project_created: {},
  video_imported: { source: oneOf(['file', 'youtube', 'drive']) },
  clip_made: { count: amount(1, COUNT_MAX), from: oneOf(['make', 'editor', 'ranking']) },
  // Lengths are rounded to tens of seconds, so that they can't identify a video.
  export_done: { seconds: amount(10, SECONDS_MAX) },
  upload_scheduled: {
    platform: oneOf(SOCIAL_PLATFORM_KEYS),
    later: oneOf([true, false]),
  },
  ai_used: { kind: oneOf(['transcribe', 'say', 'recommend', 'translate', 'image', 'voice', 'longform']) },
  error_shown: { where: oneOf(['youtube', 'drive', 'transcribe', 'model']), code: oneOf(FAIL_CODES) },
};

export type EventName = keyof typeof EVENTS;
export type EventProps<Name extends EventName> = {
  [Prop in keyof (typeof EVENTS)[Name]]?: (typeof EVENTS)[Name][Prop] extends Rule<infer Value>
    ? Value
    : never;
};

/** The event with its allowed properties; null when the event isn't in the table. */
export function cleanEvent(name: unknown, props: unknown): Record<string, unknown> | null {
  if (typeof name !== 'string' || !Object.hasOwn(EVENTS, name)) return null;
  const given = asRecord(props) ?? {};
  const rules: [string, Rule<unknown>][] = Object.entries(EVENTS[name as EventName]);
  const cleaned = rules.map(([prop, rule]) => [prop, rule(given[prop])]);
  return Object.fromEntries(cleaned.filter(([, value]) => value !== undefined));
}

/** The kind under which an AI request is counted; null when it isn't counted. */
export function aiKindOfCreate(kind: string): 'image' | 'voice' | null {
  if (kind === 'image') return kind;
  return ['voice-clone', 'voice-tts', 'voice-change', 'dub'].includes(kind) ? 'voice' : null;
}
