import { asRecord } from './record.ts';

/**
 * Why a download, a transcription, a save or a render failed, in the words that the page explains to the user.
 */
export const FAIL_CODES = [
  'network',
  'space',
  'memory',
  'file',
  'private',
  'age',
  'members',
  'live',
  'region',
  'blocked',
  'tool',
  'shared',
  'failed',
] as const;
export type FailCode = (typeof FAIL_CODES)[number];

// "not enough space" is no sign of a full disk: the transcription program says it when its memory runs out.
const SPACE = /ENOSPC|EDQUOT|No space left on device|Dis[ck] quota exceeded|disk full|disk is full/i;
const MEMORY =
  /ENOMEM|out of memory|failed to allocate|bad_alloc|Cannot allocate memory|insufficient memory/i;
const NETWORK =
  /ENOTFOUND|ECONNRESET|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|getaddrinfo|socket hang up|fetch failed|network|timed out/i;
/** How yt-dlp and ffmpeg tell of it. */
const UNREACHABLE =
  /nodename nor servname|Name or service not known|Failed to resolve|Temporary failure in name resolution|Connection (refused|reset|aborted)|No route to host|Remote end closed|more expected|Stream ends prematurely/i;
/** It didn't start, or is too old to read our format lists. */
const TOOL = /spawn\b.*yt-dlp|yt-dlp.*ENOENT|Invalid filter specification/i;

/** The first test that matches decides: several texts hold the words of more than one. */
type Tests = readonly (readonly [RegExp, FailCode])[];

const MACHINE_TESTS: Tests = [
  [SPACE, 'space'],
  [MEMORY, 'memory'],
];

const YOUTUBE_TESTS: Tests = [
  [TOOL, 'tool'],
  [SPACE, 'space'],
  // Before the refusals, as an age check asks the user to sign in.
  [/confirm your age|age-restricted|age restricted|inappropriate for some users/i, 'age'],
  [/members-only|members only|join this channel/i, 'members'],
  [/private video|this video is private/i, 'private'],
  [/live event will begin|premieres? in|live stream recording is not available/i, 'live'],
  [
    /not available in your country|not made this video available in your country|blocked it in your country|geo[- ]?restrict/i,
    'region',
  ],
  [/not a bot|HTTP Error 429|Too Many Requests|HTTP Error 403|captcha|--cookies/i, 'blocked'],
  [NETWORK, 'network'],
  [UNREACHABLE, 'network'],
];

const DRIVE_TESTS: Tests = [
  [TOOL, 'tool'],
  [SPACE, 'space'],
  // A used-up quota is told before the refusal that follows from it.
  [
    /too many users|quota exceeded|quota has been exceeded|download quota|HTTP Error 429|Too Many Requests/i,
    'blocked',
  ],
  [
    /you need permission|you need access|request access|access denied|ServiceLogin|accounts\.google\.com|sign in|HTTP Error 40[134]\b/i,
    'shared',
  ],
  [NETWORK, 'network'],
  [UNREACHABLE, 'network'],
];

function firstMatch(tests: Tests, text: unknown): FailCode {
  if (typeof text !== 'string') return 'failed';
  return tests.find(([test]) => test.test(text))?.[1] ?? 'failed';
}

/** From any error of work on this machine, or its text: the disk is full, the memory is, or it is something else. */
export const errorFailCode = (error: unknown): FailCode =>
  firstMatch(MACHINE_TESTS, error instanceof Error ? error.message : error);

/** From the error text of a look at a YouTube link or of its download. */
export const youtubeFailCode = (text: unknown): FailCode => firstMatch(YOUTUBE_TESTS, text);

/** From the error text of a look at a Google Drive link or of its download. */
export const driveFailCode = (text: unknown): FailCode => firstMatch(DRIVE_TESTS, text);

/** From the metadata of a YouTube link: a stream that still runs can't be taken yet. */
export function youtubeLiveCode(metadata: unknown): 'live' | null {
  const { live_status, is_live } = asRecord(metadata) ?? {};
  const live = ['is_live', 'is_upcoming', 'post_live'].includes(live_status as string) || is_live === true;
  return live ? 'live' : null;
}

interface FailedWork {
  reason?: unknown;
  detail?: unknown;
}

/** Null when there is nothing to explain: the user cancelled. */
export function transcribeFailCode({ reason, detail }: FailedWork): FailCode | null {
  if (reason === 'cancelled') return null;
  const byText = errorFailCode(detail);
  if (byText !== 'failed') return byText;
  return reason === 'audio-failed' || reason === 'no-source' ? 'file' : 'failed';
}

/** Null when there is nothing to explain: the user cancelled, or a download already runs. */
export function modelFailCode({ reason, detail }: FailedWork): FailCode | null {
  switch (reason) {
    case 'cancelled':
    case 'busy':
      return null;
    case 'insufficient-disk':
      return 'space';
    case 'network':
    case 'short':
    case 'hash-mismatch':
      // The download broke off or arrived damaged: trying again helps.
      return 'network';
    case 'failed':
      return firstMatch(
        [
          [SPACE, 'space'],
          [NETWORK, 'network'],
        ],
        detail,
      );
    default:
      return 'failed';
  }
}

/** Adds the code to a failed answer; any other answer comes back as it is. */
export function withFailCode<Answer extends { ok: boolean }>(
  answer: Answer,
  classify: (answer: Answer) => FailCode | null,
): Answer | (Answer & { code: FailCode }) {
  const code = answer.ok === false ? classify(answer) : null;
  return code ? { ...answer, code } : answer;
}
