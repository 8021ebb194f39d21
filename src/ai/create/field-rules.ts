// Checks for single fields, shared by requests and answers.
import { isUuid } from '#shared/uuid.ts';

/**
 * Whether a text is an address in the store for results. The store's host is a setting, so this check is passed as an
 * argument.
 */
export type IsResultUrl = (value: unknown) => value is string;

const matching =
  (pattern: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && pattern.test(value);

export const isJobId = matching(/^[\w-]{1,80}$/);
export const isModelId = matching(/^[a-z0-9][a-z0-9-]{0,39}$/);
export const isLanguageTag = matching(/^[a-z]{2,3}(-[A-Za-z]{2,4})?$/);
export const isFeelId = matching(/^[a-z]{2,12}$/);
/** Whether the value is the id of a voice from the provider's list. */
export const isListedVoice = matching(/^v-[0-9a-f]{10}$/);
const isGivenVoice = matching(/^(e[1-4]|v-[0-9a-f]{10})$/i);
export const isVoiceKey = (value: unknown): value is string => isUuid(value) || isGivenVoice(value);

export const isOneOf = <Word>(words: readonly Word[], value: unknown): value is Word =>
  words.some((word) => word === value);
export const isWithin = (value: unknown, min: number, max: number): value is number =>
  typeof value === 'number' && value >= min && value <= max;
export const isWholeWithin = (value: unknown, min: number, max: number): value is number =>
  Number.isInteger(value) && isWithin(value, min, max);
export const isListOf = (value: unknown, min: number, max: number): value is unknown[] =>
  Array.isArray(value) && isWithin(value.length, min, max);

/** Trims a text; empty for any other value. */
export const cleaned = (value: unknown) =>
  typeof value === 'string' ? value.replace(/\p{Cc}/gu, ' ').trim() : '';
export const tidied = (value: unknown) => cleaned(value).replace(/\s+/g, ' ');
/** Whether the text has between one and `max` characters. */
export const holds = (text: string, max: number) => isWithin([...text].length, 1, max);
