import { appendFileSync, existsSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { asRecord } from '#shared/record.ts';

const MAX_BYTES = 1024 * 1024;
const MAX_FILES = 5;
const MAX_LINE = 2000;
const STACK_LINES = 3;

/** The user may copy the log and send it, so nothing that opens a door may stand in it. Applied in this order. */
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

/** An error of the page, as it stands behind the time in its line. */
function formatRendererError(message?: string, stack?: string): string {
  return bodyOf('[renderer]', message, stack);
}

export interface DiagLog {
  /**
   * Adds one line under a kind of the writer's own: a lower-case word, or several with hyphens. Never fails.
   * Only secrets are taken out, so paths, addresses and the user's texts must not be passed in.
   */
  write(kind: string, message?: string, stack?: string): void;
  /** The newest lines, oldest first. */
  tail(lines?: number): Promise<string>;
  /** Records what nothing else caught; the core goes on. `onCrash` hears of exceptions only. */
  install(target: Pick<NodeJS.Process, 'on'>, options?: { onCrash?: (at: number) => void }): void;
}

interface DiagLogOptions {
  dir: string;
  now?: () => number;
  maxBytes?: number;
  maxFiles?: number;
}

/** Anything can be thrown, and describing it must not throw again. */
function partsOf(thrown: unknown): [message: string, stack?: string] {
  const { message, stack } = asRecord(thrown) ?? {};
  if (typeof message === 'string') return [message, typeof stack === 'string' ? stack : undefined];
  return [typeof thrown === 'string' ? thrown : inspect(thrown)];
}

/** A small set of text files: `app-0.log` takes the lines, higher numbers are older. */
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
      // A file that can't be moved must not cost the line that waits.
    }
  };

  const write: DiagLog['write'] = (kind, message, stack) => {
    const body = kind === 'renderer' ? formatRendererError(message, stack) : bodyOf(kind, message, stack);
    try {
      mkdirSync(dir, { recursive: true });
      rotate();
      appendFileSync(fileOf(0), `${new Date(now()).toISOString()} ${body}\n`);
    } catch {
      // The log is an extra: its writers go on without it.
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
