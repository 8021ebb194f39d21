// The checks of single fields that requests and answers share.
import { isUuid } from '#shared/uuid.ts';

/** Whether a text is an address of the result store. Its host is a setting, so the check is handed in. */
export type IsResultUrl = (value: unknown) => value is string;

const matching =
  (pattern: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && pattern.test(value);

export const isJobId = matching(/^[\w-]{1,80}$/);
export const isModelId = matching(/^[a-z0-9][a-z0-9-]{0,39}$/);
export const isLanguageTag = matching(/^[a-z]{2,3}(-[A-Za-z]{2,4})?$/);
export const isFeelId = matching(/^[a-z]{2,12}$/);
/** A voice of the provider's list. */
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

/** Empty for what is no text. */
export const cleaned = (value: unknown) =>
  typeof value === 'string' ? value.replace(/\p{Cc}/gu, ' ').trim() : '';
export const tidied = (value: unknown) => cleaned(value).replace(/\s+/g, ' ');
/** From one character to so many. */
export const holds = (text: string, max: number) => isWithin([...text].length, 1, max);
