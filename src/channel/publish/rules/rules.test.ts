import { expect, test, vi } from 'vitest';
import type { SocialPlatform } from '#shared/limits.ts';
import type { Clip } from '#shared/project/project-types.ts';
import type { PublishRequest, SocialJob } from '#shared/social.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { fieldTime, movedTime } from './calendar-days.ts';
import { clipFacts } from './clip-facts.ts';
import { jobReasonOf, jobTone } from './job-reasons.ts';
import { fitLine, platformFit } from './platform-fit.ts';
import { mayRepeat, mayUploadByHand, publishResultOf, resultLabel, resultReason } from './publish-results.ts';
import { rowPostStatus } from './publish-seen.ts';
import { batchPayloads, type PublishForm, postTimes } from './upload-form.ts';
import { clipChapters, stripChapters } from './youtube-chapters.ts';

const tags = (count: number) => Array.from({ length: count }, (_, at) => `t${at}`);
const FORM: PublishForm = {
  description: '설명',
  tagText: '#바다, 여름 #바다',
  privacy: 'public',
  agreed: true,
  later: true,
  scheduledAt: '2027-03-12T19:30',
  spread: 'daily',
  own: {},
  tiktok: { tiktokPrivacy: 'SELF_ONLY' },
};
const failedJob = (errorCode: string): SocialJob => ({
  id: 'j',
  platform: 'youtube',
  status: 'failed',
  errorCode,
  maybePosted: false,
});

test.for<[SocialPlatform, string, string[], string]>([
  ['youtube', `${'가'.repeat(1666)}ab`, [], ''],
  ['youtube', '가'.repeat(1667), [], '유튜브 5001/5000'],
  ['instagram', '#a #b', tags(4), '인스타그램 해시태그 6/5'],
  ['instagram', '', tags(6), '인스타그램 태그 5개만'],
  ['tiktok', '', tags(6), '틱톡 태그 5개만'],
  ['threads', 'a'.repeat(493), tags(3), '스레드 507/500 · 태그 2개 잘림'],
  ['bluesky', '👍🏽'.repeat(298), [], ''],
  ['bluesky', '👨‍👩‍👧‍👦'.repeat(120), [], '블루스카이 3002/3000'],
])('a text for %s is measured as that platform does', ([platform, description, given, line]) => {
  expect(fitLine(platformFit(platform, { title: 'a', description, tags: given }))).toBe(line);
});

test('each platform gets its own request, and days keep their hour when the clocks change', () => {
  vi.stubEnv('TZ', 'America/New_York');
  const videos = ['하나', ' ', '셋'].map((title) => ({
    filePath: title,
    title,
    credit: '출처',
    chapters: '0:00 가',
  }));
  const accounts = (['youtube', 'tiktok'] as const).map((platform) => ({ id: platform, platform }));
  expect(batchPayloads(videos, FORM, accounts, null).map(({ payload }) => payload)).toMatchObject([
    {
      description: '0:00 가\n\n설명\n\n출처',
      tags: ['바다', '여름'],
      scheduledAt: '2027-03-13T00:30:00.000Z',
    },
    { description: '설명\n\n출처', privacy: 'private', options: FORM.tiktok },
    { title: '셋', options: undefined, scheduledAt: '2027-03-14T23:30:00.000Z' },
    { title: '셋' },
  ]);
  const times = (spread: PublishForm['spread']) =>
    postTimes({ ...FORM, spread }, 3).map((time) => fieldTime(time).slice(8));
  expect(times('weekdays')).toEqual(['12T19:30', '15T19:30', '16T19:30']);
  expect(times('best')).toEqual(['12T19:30', '12T21:00', '13T12:00']);
  const job = { ...failedJob(''), status: 'queued', scheduledAt: '2027-03-15T23:30:00Z' } as const;
  expect(movedTime(job, '2027-03-12', 0)).toEqual({ scheduledAt: '2027-03-13T00:30:00.000Z' });
  expect(movedTime(job, '2027-03-12', Date.parse('2027-03-13T00:29:30Z'))).toEqual({ refusal: 'past' });
  vi.unstubAllEnvs();
});

test('what may be posted shows as unknown, and offers neither a repeat nor an upload by hand', () => {
  const codes = [
    'upload',
    'upload:too_large',
    'ig_net',
    'bsky_net',
    'tt_status:net',
    'yt_put:500',
    'yt_media',
  ];
  expect(codes.map(jobReasonOf)).toEqual(['maybe', 'too-big', 'maybe', 'network', 'maybe', 'maybe', 'fetch']);
  const send = { item: 0, payload: {} as PublishRequest };
  const results = [
    publishResultOf(send, { ok: true, job: failedJob('yt_id') }),
    publishResultOf(send, { ok: false, uncertain: true }),
    publishResultOf({ ...send, job: failedJob('yt_media') }, { ok: false, uncertain: true }),
    publishResultOf({ ...send, job: failedJob('yt_media') }, { ok: false }),
  ];
  expect(
    results.map((result) => [mayRepeat(result), mayUploadByHand(result, 0), jobTone(result, 0)]),
  ).toEqual([...Array(3).fill([false, false, 'plain']), [true, true, 'fail']]);
  expect(results[3]!.job?.id).toBe('j');
  const later = { item: 0, payload: { scheduledAt: '2026-01-02T00:00:00Z' } as PublishRequest };
  const lost = publishResultOf(later, { ok: false, uncertain: true });
  const day = Date.parse('2026-01-01');
  expect([day, 2 * day].map((now) => resultLabel(lost, now))).toEqual([
    expect.stringContaining('예약됐을'),
    expect.stringContaining('올라갔을'),
  ]);
  const reasonAfter = (status?: number) => resultReason(publishResultOf(send, { ok: false, status }));
  expect([429, 0, undefined].map(reasonAfter)).toEqual(['refused', 'unsent', 'unsent']);
  const mark = { accountId: 'a', platform: 'youtube', at: '', state: 'ok', jobId: 'j' } as const;
  const kindOf = (code: string) =>
    rowPostStatus([mark], { loaded: true, broken: false, jobs: [failedJob(code)] }, 'all', 0).kind;
  expect(['yt_id', 'yt_media'].map(kindOf)).toEqual(['unknown', 'failed']);
});

test('of several scheduled posts, the next one is named', () => {
  const days = ['2027-01-04', '2027-01-02', '2027-01-03'];
  const platforms = ['youtube', 'tiktok', 'tiktok'] as const;
  const jobs = days.map((day, at) => ({
    id: day,
    platform: platforms[at]!,
    status: 'queued' as const,
    scheduledAt: `${day}T09:00`,
  }));
  const marks = jobs.map(({ id, platform }) => ({
    accountId: platform,
    platform,
    at: '2026-12-31',
    state: 'ok' as const,
    jobId: id,
  }));
  const now = Date.parse('2027-01-01');
  expect(rowPostStatus(marks, { loaded: true, broken: false, jobs }, 'all', now).text).toContain(
    '1월 2일 09:00에 올려요',
  );
});

test('chapters stand at the seconds of the film: behind its hook, and at its speed', () => {
  const sample = sampleProject.clips[0]!;
  const cut = (sourceStart: number, sourceEnd: number) => ({
    ...sample.segments[0]!,
    sourceStart,
    sourceEnd,
  });
  const chapters = [0, 20, 60].map((start, at) => ({ title: `${at + 1}장`, start, end: start + 20 }));
  const clip: Clip = {
    ...sample,
    design: { speed: 0.8 },
    segments: [{ ...cut(60, 64), coldOpen: true }, cut(0, 40), cut(60, 80)],
    plan: { sourceSeconds: 80, keptSeconds: 60, chapters },
  };
  const measured = { requestedSeconds: 64, spans: clip.segments };
  const film = { lead: false, filmSeconds: 80 };
  const lines = '0:00 1장\n0:30 2장\n0:55 3장';
  expect(clipChapters(clip, measured, film)).toEqual({ chapters: lines });
  expect(clipChapters(clip, measured, { ...film, filmSeconds: 70 })).toEqual({ chapterSkip: 'unmeasured' });
  expect(clipChapters(clip, measured, { ...film, lead: true })).toEqual({ chapterSkip: 'lead' });
  expect(stripChapters('0:00 가\n0:12 나\n0:40 다\n\n설명', lines)).toBe('설명');
  expect(stripChapters('0:00 가\n0:12 나\n설명', lines)).toBe('0:00 가\n0:12 나\n설명');
});

test('a gap between lines is a long pause only as far as it is silent', () => {
  const sample = sampleProject.clips[0]!;
  const line = (fromSeconds: number) => ({
    captionId: '',
    text: '네',
    fromSeconds,
    toSeconds: fromSeconds + 1,
    wordStart: null,
    wordEnd: null,
  });
  const clip: Clip = {
    ...sample,
    design: {},
    segments: [{ ...sample.segments[0]!, captions: [line(0.5), line(4)] }],
  };
  expect(clipFacts(clip, null)).toMatchObject({ firstSpeech: 0.5, longPauses: 1 });
  expect(clipFacts(clip, [{ startSeconds: 1, endSeconds: 2 }]).longPauses).toBe(0);
});
