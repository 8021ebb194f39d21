import { expect, test } from 'vitest';
import { postedFilms, readRow } from '#exports/library/rows.ts';
import type { ClipState } from '#shared/project/clip-digest.ts';
import type { SocialJob } from '#shared/social.ts';
import type { LedgerView } from '../requests.ts';
import { earlierFilmOf, saysOldNumber } from './earlier-films.ts';

const NOW = Date.parse('2026-01-01');
const DAY = '2026-01-02T00:00:00Z';
const [first, second] = ['1', '2'].map((digit) => ({
  digest: digit.repeat(8),
  print: `1:${digit.repeat(64)}`,
}));
const filmOf = (film: typeof first, doneAt: string, text: string, more?: object) =>
  readRow({
    id: film!.digest,
    path: `/${film!.digest}.mp4`,
    size: 1,
    origin: 'export',
    projectId: 'p',
    clipId: 'c',
    fingerprint: film!.print,
    digest: film!.digest,
    doneAt,
    text,
    ...more,
  })!;
const films = postedFilms([
  filmOf(first, '2025-01-01', '3월 2일까지', { title: '한 달에 5만 원 아꼈어요' }),
  filmOf(second, '2025-01-02', '한 달에 3만 원 아꼈어요\n3월 2일까지'),
]);
const text = { title: '텀블러', description: '50,000원 아끼는 법', tags: [] };
const ledgerOf = (print: string) =>
  ({ entries: [{ jobId: 'j', text, film: films(print) }], unsure: [] }) as unknown as LedgerView;
const job: SocialJob = { id: 'j', platform: 'youtube', status: 'queued', scheduledAt: DAY };

test.each<[string, ClipState | null | undefined, Partial<SocialJob>, boolean]>([
  ['was made anew since', second, {}, true],
  ['is again as it was', first, {}, false],
  ['was deleted after its newer film', null, {}, true],
  ['is not known yet', undefined, {}, false],
  ['has a post at the platform', second, { status: 'done', preUploaded: true }, true],
  ['was posted', second, { status: 'done', scheduledAt: '2025-12-31T00:00:00Z' }, false],
])('a post has an earlier film if its clip %s', (_, state, change, expected) => {
  const film = earlierFilmOf({ ...job, ...change }, ledgerOf(first!.print), () => state, NOW);
  expect(film !== null).toBe(expected);
});

test('the text of a post is checked for the price that was corrected, until it is, too', () => {
  const says = (description?: string) => saysOldNumber({ ...job, description }, ledgerOf(second!.print), NOW);
  expect([says(), says('3만 원 아끼는 법. 3월 2일까지'), says('2024년의 텀블러')]).toEqual([
    true,
    false,
    false,
  ]);
});

test('a post belongs to its own clip although a copy of the clip has an equal film', () => {
  const copy = filmOf(first, '2025-01-03', '', { path: '/copy.mp4', clipId: 'copy' });
  const find = postedFilms([filmOf(first, '2025-01-01', ''), copy]);
  expect([`/${first!.digest}.mp4`, '/copy.mp4'].map((path) => find(first!.print, path)?.clipId)).toEqual([
    'c',
    'copy',
  ]);
});

test('a clip that is posted in two shapes is corrected in one of them', () => {
  const choices = (aspect: '9:16' | '1:1', content: string) => ({
    aspect,
    content: content.repeat(8),
    look: `${aspect.length}${content}`.repeat(8).slice(0, 8),
  });
  const [upright, square] = [choices('9:16', 'a'), choices('1:1', 'a')];
  const corrected = { digest: '33333333', choices: choices('1:1', 'b') };
  const made = [
    filmOf(first, '2025-01-01', '', { choices: upright }),
    filmOf(second, '2025-01-02', '', { choices: square }),
  ];
  const postsOf = (all: typeof made, state: ClipState) =>
    [first!, second!].map(({ print }) => {
      const ledger = { entries: [{ jobId: 'j', film: postedFilms(all)(print) }], unsure: [] } as unknown;
      return earlierFilmOf(job, ledger as LedgerView, () => state, NOW) !== null;
    });
  expect(postsOf(made, { digest: second!.digest, choices: square })).toEqual([false, false]);
  expect(postsOf(made, corrected)).toEqual([true, true]);
});
