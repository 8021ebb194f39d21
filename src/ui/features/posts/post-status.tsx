import { useMemo, useState } from 'react';
import { type PostStatus, postRecordsOf, rowPostStatus } from '#channel/publish/rules/publish-seen.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { SOCIAL_PLATFORM_KEYS, type SocialPlatform } from '#shared/limits.ts';
import { PLATFORM_NAMES } from '#shared/social.ts';
import { Segmented, Select } from '#ui/kit/controls/fields.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { POSTS } from './ko-posts.ts';
import { usePosts } from './post-store.ts';
import styles from './posts.module.css';

type Bucket = keyof typeof POSTS.buckets;

const TONES = { posted: 'ok', scheduled: undefined, failed: 'fail', part: 'warn', unknown: 'warn' } as const;
const PLATFORMS = [
  { value: 'all', label: POSTS.allPlatforms } as const,
  ...SOCIAL_PLATFORM_KEYS.map((value) => ({ value, label: PLATFORM_NAMES[value] })),
];
const BUCKETS = Object.entries(POSTS.buckets).map(([value, label]) => ({ value: value as Bucket, label }));

export function usePostTable(items: readonly LibraryItem[]) {
  const table = usePosts();
  const [platform, setPlatform] = useState<SocialPlatform | 'all'>('all');
  const [bucket, setBucket] = useState<Bucket>('all');
  const hasPosts = useMemo(() => items.some(({ marks }) => marks.length > 0), [items]);
  const statusOf = ({ marks }: LibraryItem) => rowPostStatus(marks, table, platform, Date.now());
  return {
    statusOf,
    isShown: (item: LibraryItem) => bucket === 'all' || statusOf(item).bucket === bucket,
    isPosted: ({ marks }: LibraryItem) =>
      postRecordsOf(marks, table.jobs, Date.now()).some(({ kind }) => kind === 'posted'),
    /** Hidden for users who have never posted. */
    filters: hasPosts && (
      <div className={styles.filters}>
        <Segmented label={POSTS.state} value={bucket} choices={BUCKETS} onChange={setBucket} />
        <Select label={POSTS.platform} value={platform} choices={PLATFORMS} onChange={setPlatform} />
      </div>
    ),
  };
}

export function PostStatusChip({ status: { kind, text } }: { status: PostStatus }) {
  return kind === 'none' || kind === 'loading' ? null : <Chip tone={TONES[kind]}>{text}</Chip>;
}
