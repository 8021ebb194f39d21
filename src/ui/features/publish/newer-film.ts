// Gives scheduled posts the film that was made after a correction. Only a press of the user starts this.
import { type EarlierPost, saysOldNumber, withFilm } from '#channel/publish/rules/earlier-films.ts';
import { PLATFORM_LIMITS } from '#channel/publish/rules/platform-fit.ts';
import { hasSucceeded, type PublishResult, resultLabel } from '#channel/publish/rules/publish-results.ts';
import { type ClipChapters, renewChapters } from '#channel/publish/rules/youtube-chapters.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { MAX_UPLOAD_BYTES, type PublishRequest } from '#shared/social.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { posts, refreshPosts, sendGuard } from '#ui/features/posts/post-store.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { BLOCKS, EARLIER } from './ko-publish.ts';
import { sendInstead } from './publish-run.ts';
import { creditLines, readFacts } from './use-page-facts.ts';

const failure = (text: string): Outcome => ({ text, failed: true });

/** The post with the newer film, with its chapters and with the credits that only this film needs. */
async function newerPost(
  earlier: EarlierPost,
  film: LibraryItem,
  chapters: ClipChapters,
  before: LibraryItem | undefined,
) {
  const stock = film.stockPaths?.length ? await qxDesktop!.shorts.stock.status().catch(() => null) : null;
  const job = posts.get().jobs.find(({ id }) => id === earlier.job.id) ?? earlier.job;
  const post = withFilm({ ...earlier, job }, film.path);
  const known = before ? creditLines(before, stock) : [];
  const missing = creditLines(film, stock).filter(
    (line) => !known.includes(line) && !post.description.includes(line),
  );
  const description = renewChapters(post.description, chapters);
  return { ...post, description: [description, ...missing].filter(Boolean).join('\n\n') };
}

const isEarlierWithdrawn = ({ payload }: PublishResult) =>
  posts.get().jobs.some(({ id, status }) => id === payload.instead && status === 'canceled');

function outcomeOf({ results, note }: Awaited<ReturnType<typeof sendInstead>>): Outcome | null {
  // The earlier post is withdrawn only once the newer one is known, even if the answer to that one was lost.
  const isDone = (result: PublishResult) =>
    hasSucceeded(result) || (result.uncertain && isEarlierWithdrawn(result));
  const failed = results.find((result) => !isDone(result));
  if (failed) {
    const { refused, uncertain } = failed;
    const label = resultLabel(failed, Date.now());
    return failure(refused || uncertain ? label : `${EARLIER.kept}. ${label}`);
  }
  if (results.some((result) => result.isEarlierLeft && !isEarlierWithdrawn(result)))
    return failure(EARLIER.left);
  return note ? failure(note) : null;
}

/** Replaces the film of scheduled posts. Their texts, time and settings stay. */
export async function replaceFilms(earlier: readonly EarlierPost[], film: LibraryItem): Promise<Outcome> {
  const isTooLong = ({ job: { platform } }: EarlierPost) =>
    film.size > MAX_UPLOAD_BYTES ||
    (film.durationSeconds ?? 0) > (PLATFORM_LIMITS[platform].seconds ?? Infinity);
  if (earlier.some(isTooLong)) return failure(BLOCKS['too-long']);
  const library = await qxDesktop!.shorts.library.list().catch(() => null);
  const films = library?.ok ? library.items : [];
  await refreshPosts();
  const [chapters = {}] = await readFacts([film]);
  const payloads: PublishRequest[] = [];
  for (const post of earlier) {
    const before = films.find(({ marks }) => marks.some(({ jobId }) => jobId === post.job.id));
    payloads.push(await newerPost(post, film, chapters, before));
  }
  if (sendGuard.get().isTaken) return failure(POSTS.sendingOther);
  const sent = await sendInstead(payloads);
  const { ledger } = posts.get();
  const isTextOld = sent.results.some(({ job }) => job && saysOldNumber(job, ledger, Date.now()));
  return outcomeOf(sent) ?? (isTextOld ? failure(EARLIER.textAfter) : { text: EARLIER.done });
}
