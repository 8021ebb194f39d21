// Error reports and product events leave the machine only when this one decision allows it. In doubt nothing is sent.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { effectiveOf, HELLO_FILE, readStored } from '#server/hello/stored-hello.ts';
import { jsonOf } from '#server/http-call.ts';
import { readSmallRecord, writeSmallFile } from '#server/small-files.ts';
import { asRecord } from '#shared/record.ts';

/** What the build has baked; null for what it hasn't. */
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

/** The stored answer holds until this run's first hello has ended. */
export const telemetryLiveOk = ({ hello, settled }: { hello: Hello; settled: boolean }) =>
  !settled || hello?.telemetry === true;

/** True until the check first fails, and false ever after. */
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

/** Settings that can't be read may hold the user's no. */
export function readUserOff(userDataDir: string): boolean {
  try {
    const settings = asRecord(jsonOf(readFileSync(settingsFileOf(userDataDir))));
    return !settings || ('telemetryOff' in settings && settings.telemetryOff !== false);
  } catch (error) {
    return asRecord(error)?.code !== 'ENOENT';
  }
}

/** Answers the switch that is in force afterwards. */
export function writeUserOff(userDataDir: string, off: unknown): { ok: boolean; off: boolean } {
  const file = settingsFileOf(userDataDir);
  const ok =
    typeof off === 'boolean' &&
    writeSmallFile(file, `${JSON.stringify({ ...readSmallRecord(file), telemetryOff: off }, null, 2)}\n`);
  return { ok, off: readUserOff(userDataDir) };
}
