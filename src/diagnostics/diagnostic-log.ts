import { appendFileSync, existsSync, mkdirSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { renameSync, rmSync } from '#kit/patient-files.ts';
import { asRecord } from '#shared/record.ts';

const MAX_BYTES = 1024 * 1024;
const MAX_FILES = 5;
const MAX_LINE = 2000;
const STACK_LINES = 3;

/**
 * Patterns of secrets that are removed from the log, because the user may copy and send it. They are applied in this
 * order.
 */
const SECRETS: readonly (readonly [RegExp, string])[] = [
  [/eyJ[A-Za-z0-9_-]{8,}\.[A-Za-z0-9_-]{8,}\.[A-Za-z0-9_-]+/g, '<jwt>'],
  [/\b[Bb]earer\s+[A-Za-z0-9._~+/-]{8,}=*/g, 'Bearer <token>'],
  [/\b(?:(?:sk|rk|whsec|vercel_blob_rw)[-_]|AIza)[A-Za-z0-9_-]{8,}/g, '<secret>'],
  [/("?(?:access_?token|refresh_?token|api_?key|secret|password)"?\s*[:=]\s*"?)[^\s",}]+/gi, '$1<secret>'],
];

export function redact(text: string): string {
  return SECRETS.reduce((rest, [secret, mark]) => rest.replace(secret, mark), text);
}

export const lineCount = (text: string) => (text === '' ? 0 : text.split('\n').length);

function bodyOf(head: string, message = '', stack = ''): string {
  const trace = stack ? ` | ${stack.split('\n').slice(0, STACK_LINES).join(' / ')}` : '';
  return redact(`${head} ${message}${trace}`)
    .replace(/[\r\n]+/g, ' ')
    .slice(0, MAX_LINE);
}

/** The text of a page's error, as it follows the time in the log. */
function formatRendererError(message?: string, stack?: string): string {
  return bodyOf('[renderer]', message, stack);
}

export interface DiagLog {
  /**
   * Adds one line. `kind` is a lower-case word, or several with hyphens. Never throws. Only secrets are removed, so
   * paths, addresses and texts of the user must not be passed.
   */
  write(kind: string, message?: string, stack?: string): void;
  /** The newest lines, in the order in which they were written. */
  tail(lines?: number): Promise<string>;
  /** Logs errors that no other code caught, and keeps the core running. `onCrash` is called only for exceptions. */
  install(target: Pick<NodeJS.Process, 'on'>, options?: { onCrash?: (at: number) => void }): void;
}

interface DiagLogOptions {
  dir: string;
  now?: () => number;
  maxBytes?: number;
  maxFiles?: number;
}

/** Code can throw any value, so describing it must not throw again. */
function partsOf(thrown: unknown): [message: string, stack?: string] {
  const { message, stack } = asRecord(thrown) ?? {};
  if (typeof message === 'string') return [message, typeof stack === 'string' ? stack : undefined];
  return [typeof thrown === 'string' ? thrown : inspect(thrown)];
}

/** The log consists of several text files. New lines go to `app-0.log`; files with higher numbers are older. */
export function createDiagLog({
  dir,
  now = Date.now,
  maxBytes = MAX_BYTES,
  maxFiles = MAX_FILES,
}: DiagLogOptions): DiagLog {
  const fileOf = (age: number) => join(dir, `app-${age}.log`);
  const oldest = maxFiles - 1;

  const rotate = () => {
    try {
      if (!existsSync(fileOf(0)) || statSync(fileOf(0)).size < maxBytes) return;
      rmSync(fileOf(oldest), { force: true });
      for (let age = oldest - 1; age >= 0; age--) {
        if (existsSync(fileOf(age))) renameSync(fileOf(age), fileOf(age + 1));
      }
    } catch {
      // If a file can't be renamed, the new line is still written.
    }
  };

  const write: DiagLog['write'] = (kind, message, stack) => {
    const body = kind === 'renderer' ? formatRendererError(message, stack) : bodyOf(kind, message, stack);
    try {
      mkdirSync(dir, { recursive: true });
      rotate();
      appendFileSync(fileOf(0), `${new Date(now()).toISOString()} ${body}\n`);
    } catch {
      // The error is ignored, so that code that writes to the log isn't affected.
    }
  };

  return {
    write,

    async tail(lines = 200) {
      const ages = Array.from({ length: maxFiles }, (_, index) => oldest - index);
      const texts = await Promise.all(ages.map((age) => readFile(fileOf(age), 'utf8').catch(() => '')));
      return texts.join('').split('\n').filter(Boolean).slice(-lines).join('\n');
    },

    install(target, { onCrash } = {}) {
      target.on('uncaughtException', (error) => {
        write('uncaught', ...partsOf(error));
        onCrash?.(now());
      });
      target.on('unhandledRejection', (reason) => write('rejection', ...partsOf(reason)));
    },
  };
}
