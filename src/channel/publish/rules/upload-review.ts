/** The lines that are shown beside a finished film before it is published. */
import type { LibraryItem } from '#exports/library/requests.ts';
import { roundTo } from '#shared/numbers.ts';

const DAY_MS = 86_400_000;
const TITLE_CHARS = { hangul: 30, other: 60 };
const MUSIC_SECONDS = 60;
const REACH = { low: 0.5, good: 1.5, others: 3 };

export interface PostStats {
  /** The figures by job id. */
  items: Record<
    string,
    { state: string; views?: number | null; likes?: number | null; publishedAt?: string | null }
  >;
  rows: readonly { jobId: string; at: string }[];
}

export interface ReviewLine {
  id: 'title-chars' | 'rights-over-minute' | 'reach-low' | 'reach-good';
  level: 'check' | 'good';
  line: string;
}

function figuresOf({ items }: PostStats, { jobId, at }: { jobId: string | null; at: string }, now: number) {
  const item = items[jobId ?? ''];
  if (item?.state !== 'ok') return null;
  const days = roundTo(Math.max(0, now - Date.parse(item.publishedAt ?? at)) / DAY_MS || 0, 3);
  const views = item.views ?? 0;
  // Counts at least one day, since the first hours would otherwise give a far too high average.
  return { views, likes: item.likes ?? null, days, perDay: views / Math.max(1, days) };
}

/** The figures of the film's newest post that has any; null when none does. */
export function publishedStats({ marks }: Pick<LibraryItem, 'marks'>, stats: PostStats | null, now: number) {
  const mark = stats && marks.findLast((each) => figuresOf(stats, each, now));
  if (!mark) return null;
  const others = stats.rows
    .flatMap((row) => (row.jobId === mark.jobId ? [] : (figuresOf(stats, row, now)?.perDay ?? [])))
    .sort((one, other) => one - other);
  const middle = (others.length - 1) / 2;
  const mineMedianPerDay =
    others.length > 0 ? (others[Math.floor(middle)]! + others[Math.ceil(middle)]!) / 2 : null;
  return { ...figuresOf(stats, mark, now)!, mineMedianPerDay, mineCount: others.length };
}

/** The lines to show. Those that need attention come first. */
export function reviewLines(
  title: string,
  seconds: number | null,
  posted: ReturnType<typeof publishedStats>,
) {
  const lines: ReviewLine[] = [];
  const limit = /[가-힣]/.test(title) ? TITLE_CHARS.hangul : TITLE_CHARS.other;
  if ([...title.trim()].length > limit)
    lines.push({
      id: 'title-chars',
      level: 'check',
      line: `제목이 ${limit}자를 넘어서 뒤가 잘려 보일 수 있어요`,
    });
  if ((seconds ?? 0) > MUSIC_SECONDS)
    lines.push({
      id: 'rights-over-minute',
      level: 'check',
      line: '1분이 넘어요. 남의 음악이 들어 있으면 막힐 수 있어요',
    });
  if (!posted?.mineMedianPerDay || posted.mineCount < REACH.others) return lines;
  const ratio = posted.perDay / posted.mineMedianPerDay;
  const line = `하루 조회수가 내 다른 영상의 ${roundTo(ratio, 1)}배예요`;
  if (ratio < REACH.low) lines.push({ id: 'reach-low', level: 'check', line });
  if (ratio >= REACH.good) lines.push({ id: 'reach-good', level: 'good', line });
  return lines;
}
