import { asRecord } from '#shared/record.ts';

const MAX_OPTIONS_LENGTH = 2000;
const MAX_JOB_ID = 64;

/** Copies a platform's options from the page, with JSON data only. Undefined when they are invalid. */
export function publishOptionsOf(value: unknown): Record<string, unknown> | undefined {
  try {
    const text = JSON.stringify(asRecord(value));
    if (text === '{}' || text.length > MAX_OPTIONS_LENGTH) return undefined;
    return asRecord(JSON.parse(text)) ?? undefined;
  } catch {
    return undefined;
  }
}

/** The server's id of a publishing job; empty for an invalid value. */
export function socialJobIdOf(value: unknown): string {
  return typeof value === 'string' && value.length <= MAX_JOB_ID ? value : '';
}
