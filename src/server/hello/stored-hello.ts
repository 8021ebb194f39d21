import { asRecord, isTextUpTo, listOf } from '#shared/record.ts';
import type { EffectiveHello, HelloResult, Notice } from '../requests.ts';
import { readSmallRecord } from '../small-files.ts';
import { compareVersions, isVersion } from '../version-text.ts';

export const HELLO_FILE = 'app-hello.json';
const STALE_MS = 7 * 24 * 60 * 60 * 1000;
const NOTICE_MAX = 20;
const LEVELS = ['info', 'warn', 'critical'] as const;

interface StoredHello {
  /** When the answer came, in milliseconds. */
  at: number;
  result: HelloResult;
}

const isWording = (value: unknown, max: number): value is string =>
  isTextUpTo(value, max) && value.trim() !== '';

export const isNoticeId = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9._:-]{1,100}$/.test(value);

export const isHttpsUrl = (value: unknown): value is string =>
  isTextUpTo(value, 2048) && URL.canParse(value) && new URL(value).protocol === 'https:';

function noticeOf(value: unknown): Notice | null {
  const { id, title, body, linkLabel, linkUrl, level: told } = asRecord(value) ?? {};
  const level = LEVELS.find((each) => each === told);
  if (!isNoticeId(id) || !isWording(title, 200) || !isTextUpTo(body, 4000) || !level) return null;
  const notice = { id, title, body, level };
  return isWording(linkLabel, 30) && isHttpsUrl(linkUrl) ? { ...notice, linkLabel, linkUrl } : notice;
}

/** Reads the server's answer; null when it is invalid. */
export function resultOf(value: unknown): HelloResult | null {
  const answer = asRecord(value);
  if (!answer || typeof (answer.minVersion ?? '') !== 'string') return null;
  const notices = listOf(answer.notices);
  return {
    minVersion: isVersion(answer.minVersion) ? answer.minVersion : null,
    mustUpdate: answer.mustUpdate === true,
    telemetry: answer.telemetry === true,
    inviteOnly: answer.inviteOnly === true,
    notices: notices.flatMap((notice) => noticeOf(notice) ?? []).slice(0, NOTICE_MAX),
  };
}

export function readStored(file: string): StoredHello | null {
  const { at, result: stored } = readSmallRecord(file);
  const result = resultOf(stored);
  return typeof at === 'number' && !Number.isNaN(new Date(at).getTime()) && result ? { at, result } : null;
}

export function effectiveOf(stored: StoredHello | null, version: string, now: number): EffectiveHello | null {
  if (!stored) return null;
  const { minVersion, mustUpdate, telemetry, inviteOnly, notices } = stored.result;
  const stale = now - stored.at > STALE_MS;
  // Whether this version is outdated. The stored answer may be from before an update, so it is checked again.
  const isTooOld = isVersion(version) && minVersion !== null && compareVersions(version, minVersion) < 0;
  return {
    minVersion,
    mustUpdate: !stale && mustUpdate && isTooOld,
    telemetry: !stale && telemetry,
    inviteOnly: !stale && inviteOnly,
    notices: stale ? [] : notices,
    at: new Date(stored.at).toISOString(),
    stale,
  };
}
