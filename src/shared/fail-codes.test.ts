/*
 * Checks which fail code each classifier picks from an error text, or from an answer's reason and
 * detail. The first matching pattern wins, so many samples contain the words of several codes and
 * pin down the order of the tests.
 */
import { expect, test } from 'vitest';
import {
  driveFailCode,
  modelFailCode,
  transcribeFailCode,
  withFailCode,
  youtubeFailCode,
} from './fail-codes.ts';

// The age sample also contains `--cookies`, which alone would mean "blocked". "HTTP Error 4041"
// must not count as 404, which the word boundary in the pattern ensures. "spawned" is not the word
// "spawn", so that sample stays "failed".
test.each([
  [youtubeFailCode, 'ERROR: Sign in to confirm your age. Use --cookies', 'age'],
  [youtubeFailCode, 'members-only content; HTTP Error 403: Forbidden', 'members'],
  [youtubeFailCode, 'ERROR: Private Video', 'private'],
  [youtubeFailCode, 'The uploader has not made this video available in your country', 'region'],
  [youtubeFailCode, '/opt/yt-dlp timed out after 1800s', 'network'],
  [
    youtubeFailCode,
    '<urlopen error [WinError 10060] 연결된 구성원으로부터 응답이 없어 연결하지 못했습니다>',
    'network',
  ],
  [youtubeFailCode, 'unable to write data: [WinError 112] 디스크 공간이 부족합니다', 'space'],
  [youtubeFailCode, 'spawn /opt/bin/yt-dlp ENOENT', 'tool'],
  [youtubeFailCode, 'spawned\nyt-dlp said nothing', 'failed'],
  [youtubeFailCode, undefined, 'failed'],
  [driveFailCode, 'Unable to download JSON metadata: HTTP Error 404: Not Found', 'shared'],
  [driveFailCode, 'HTTP Error 4041', 'failed'],
  [driveFailCode, 'HTTP Error 429 … HTTP Error 403', 'blocked'],
  [driveFailCode, 'nodename nor servname provided', 'network'],
  [driveFailCode, 'write failed: ENOSPC', 'space'],
])('%o reads %o as %s', (classify, text, code) => {
  expect(classify(text)).toBe(code);
});

// The detail outranks the reason: "audio-failed" gives "file" only when the text shows neither a
// full disk, lack of memory nor a program that didn't start. "cancelled" outranks even ENOSPC.
test.each([
  [transcribeFailCode, 'transcribe-failed', "not enough space in the context's memory pool", 'failed'],
  [transcribeFailCode, 'transcribe-failed', 'not enough space; failed to allocate', 'memory'],
  [transcribeFailCode, 'audio-failed', 'ENOSPC: no space left on device', 'space'],
  [transcribeFailCode, 'audio-failed', undefined, 'file'],
  [transcribeFailCode, 'audio-failed', 'spawn ffmpeg ENOENT', 'tool'],
  [transcribeFailCode, 'transcribe-failed', 'spawn UNKNOWN', 'tool'],
  [transcribeFailCode, 'cancelled', 'ENOSPC', null],
  [modelFailCode, 'hash-mismatch', undefined, 'network'],
  [modelFailCode, 'failed', 'getaddrinfo EAI_AGAIN', 'network'],
  [modelFailCode, 'busy', undefined, null],
])('%o gives reason %s with %o the code %s', (classify, reason, detail, code) => {
  const answer = { ok: false, reason, detail };
  expect(classify(answer)).toBe(code);
  // A null code must leave the answer as it was, with no code added.
  expect(withFailCode(answer, classify)).toEqual(code ? { ...answer, code } : answer);
});
