import { asRecord } from './record.ts';

/** Codes for why a download, a transcription, a save or a render failed. The page has an explanation for each. */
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

// Windows describes errors in the user's language, so there only their numbers count.
// "not enough space" is no sign of a full disk: the transcription program prints it when it runs out of memory.
const SPACE =
  /ENOSPC|EDQUOT|No space left on device|Dis[ck] quota exceeded|disk full|disk is full|WinError (39|112|1295)\b/i;
const MEMORY =
  /ENOMEM|out of memory|failed to allocate|bad_alloc|Cannot allocate memory|insufficient memory/i;
const NETWORK =
  /ENOTFOUND|ECONNRESET|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|getaddrinfo|socket hang up|fetch failed|network|timed out/i;
/** The texts with which yt-dlp and ffmpeg report that a server can't be reached. */
const UNREACHABLE =
  /nodename nor servname|Name or service not known|Failed to resolve|Temporary failure in name resolution|Connection (refused|reset|aborted)|No route to host|Remote end closed|more expected|Stream ends prematurely|(WinError |Error number -)1[01]\d{3}\b/i;
/** yt-dlp didn't start, or is too old to understand our format lists. */
const TOOL = /spawn\b.*yt-dlp|yt-dlp.*ENOENT|Invalid filter specification/i;

/**
 * A program of the machine is missing, or a virus scanner or Windows' app control keeps it from starting. Node knows no
 * name for the last.
 */
const UNSTARTED = /\bspawn\b.* (ENOENT|EACCES|EPERM|UNKNOWN)\b/;

/** The first test that matches decides, since some error texts contain the words of several. */
type Tests = readonly (readonly [RegExp, FailCode])[];

const MACHINE_TESTS: Tests = [
  [SPACE, 'space'],
  [MEMORY, 'memory'],
];

const YOUTUBE_TESTS: Tests = [
  [TOOL, 'tool'],
  [SPACE, 'space'],
  // This test stands before those for refusals, because an age check also asks the user to sign in.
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
  // A used-up quota comes first, because the text also holds the refusal that it causes.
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

/**
 * Whether work on this computer failed for a full disk, for lack of memory or for another reason. Takes an error or its
 * text.
 */
export const errorFailCode = (error: unknown): FailCode =>
  firstMatch(MACHINE_TESTS, error instanceof Error ? error.message : error);

/** Whether work on this computer failed because a program didn't start. Takes an error or its text. */
export const isUnstarted = (error: unknown): boolean =>
  UNSTARTED.test(error instanceof Error ? error.message : String(error));

/** Why reading or downloading a YouTube link failed, from its error text. */
export const youtubeFailCode = (text: unknown): FailCode => firstMatch(YOUTUBE_TESTS, text);

/** Why reading or downloading a Google Drive link failed, from its error text. */
export const driveFailCode = (text: unknown): FailCode => firstMatch(DRIVE_TESTS, text);

/** "live" for a YouTube stream that is still running, since it can't be downloaded yet. */
export function youtubeLiveCode(metadata: unknown): 'live' | null {
  const { live_status, is_live } = asRecord(metadata) ?? {};
  const live = ['is_live', 'is_upcoming', 'post_live'].includes(live_status as string) || is_live === true;
  return live ? 'live' : null;
}

interface FailedWork {
  reason?: unknown;
  detail?: unknown;
}

/** Null when the user cancelled, so that there is nothing to explain. */
export function transcribeFailCode({ reason, detail }: FailedWork): FailCode | null {
  if (reason === 'cancelled') return null;
  const byText = errorFailCode(detail);
  if (byText !== 'failed') return byText;
  if (isUnstarted(detail)) return 'tool';
  return reason === 'audio-failed' || reason === 'no-source' ? 'file' : 'failed';
}

/** Null when there is nothing to explain: the user cancelled, or a download is already running. */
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
      // The download broke off or arrived damaged, so trying again helps.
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

/** Adds the fail code to a failed answer. Any other answer is returned unchanged. */
export function withFailCode<Answer extends { ok: boolean }>(
  answer: Answer,
  classify: (answer: Answer) => FailCode | null,
): Answer | (Answer & { code: FailCode }) {
  const code = answer.ok === false ? classify(answer) : null;
  return code ? { ...answer, code } : answer;
}
