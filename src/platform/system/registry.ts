import { mkdtempSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { rmSync } from '#kit/patient-files.ts';
import { spawnSync } from '#kit/process/programs.ts';

/** Maps the names of a key's texts to their values, with variables such as `%USERPROFILE%` as they are. */
export type RegistryTexts = ReadonlyMap<string, string>;

const REG_LIMIT_MS = 3000;
/** A text is written in quotes, or as the bytes of UTF-16 when it contains variables. */
const VALUE = /^"((?:[^"\\]|\\.)*)"=(?:"((?:[^"\\]|\\.)*)"|hex\(2\):([\da-f,]*))$/gim;

const unescaped = (text: string) => text.replaceAll(/\\(.)/g, '$1');

export function parseRegistryExport(text: string): RegistryTexts {
  const lines = text.replaceAll('\r', '').replaceAll(/\\\n\s*/g, '');
  return new Map(
    [...lines.matchAll(VALUE)].map(([, name, plain, hex]) => [
      unescaped(name!),
      hex === undefined
        ? unescaped(plain!)
        : Buffer.from(hex.replaceAll(',', ''), 'hex').toString('utf16le').replace(/\0$/, ''),
    ]),
  );
}

/**
 * Reads a key of the Windows registry. It is exported to a file, because the program's output can't hold every letter.
 */
export function readRegistryKey(key: string, temp: string): RegistryTexts {
  let dir = '';
  try {
    dir = mkdtempSync(join(temp, 'registry-'));
    const file = join(dir, 'key.reg');
    spawnSync('reg.exe', ['export', key, file, '/y'], { stdio: 'ignore', timeout: REG_LIMIT_MS });
    return parseRegistryExport(readFileSync(file, 'utf16le'));
  } catch {
    return new Map();
  } finally {
    if (dir) rmSync(dir, { recursive: true, force: true });
  }
}
