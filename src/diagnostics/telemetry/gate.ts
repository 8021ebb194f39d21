// Decides whether error reports and usage events may leave the computer. In doubt nothing is sent.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { effectiveOf, HELLO_FILE, readStored } from '#server/hello/stored-hello.ts';
import { jsonOf } from '#server/http-call.ts';
import { readSmallRecord, writeSmallFile } from '#server/small-files.ts';
import { asRecord } from '#shared/record.ts';

/** The values that were set when the application was built; null for missing ones. */
export type BuildConfig = Record<'sentryDsn' | 'posthogKey' | 'posthogHost', string | null>;

type Hello = { telemetry: unknown } | null;

export function readBuildConfig(folder: string): BuildConfig {
  const { sentryDsn, posthogKey, posthogHost } = readSmallRecord(join(folder, 'build-config.json'));
  const textOf = (value: unknown) => (typeof value === 'string' && value.trim()) || null;
  return { sentryDsn: textOf(sentryDsn), posthogKey: textOf(posthogKey), posthogHost: textOf(posthogHost) };
}

export const lastHello = (userDataDir: string, version: string, now: number) =>
  effectiveOf(readStored(join(userDataDir, HELLO_FILE)), version, now);

export function telemetryOn(facts: {
  packaged: boolean;
  key: string | null;
  hello: Hello;
  userOff: boolean;
}) {
  return facts.packaged && Boolean(facts.key) && facts.hello?.telemetry === true && !facts.userOff;
}

/**
 * Whether the server allows reports. Until the first status request of this run has ended, the stored answer applies.
 */
export const telemetryLiveOk = ({ hello, settled }: { hello: Hello; settled: boolean }) =>
  !settled || hello?.telemetry === true;

/** Returns a function that is true until the check fails for the first time, and then always false. */
export function createLiveLatch(check: () => boolean): () => boolean {
  let isOpen = true;
  return () => {
    try {
      isOpen &&= check();
    } catch {
      isOpen = false;
    }
    return isOpen;
  };
}

const settingsFileOf = (userDataDir: string) => join(userDataDir, 'settings.json');

/** Whether the user switched reports off. If the settings can't be read, they count as switched off. */
export function readUserOff(userDataDir: string): boolean {
  try {
    const settings = asRecord(jsonOf(readFileSync(settingsFileOf(userDataDir))));
    return !settings || ('telemetryOff' in settings && settings.telemetryOff !== false);
  } catch (error) {
    return asRecord(error)?.code !== 'ENOENT';
  }
}

/** Stores the user's choice. Returns the setting that applies now. */
export function writeUserOff(userDataDir: string, off: unknown): { ok: boolean; off: boolean } {
  const file = settingsFileOf(userDataDir);
  const ok =
    typeof off === 'boolean' &&
    writeSmallFile(file, `${JSON.stringify({ ...readSmallRecord(file), telemetryOff: off }, null, 2)}\n`);
  return { ok, off: readUserOff(userDataDir) };
}
