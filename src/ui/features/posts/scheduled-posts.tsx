import { useState } from 'react';
import { isChangeable } from '#channel/publish/rules/calendar-days.ts';
import { jobLabel } from '#channel/publish/rules/job-reasons.ts';
import { scheduledPosts } from '#channel/publish/rules/publish-seen.ts';
import type { SeenMark } from '#exports/library/requests.ts';
import { PLATFORM_NAMES, type SocialJob } from '#shared/social.ts';
import { type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { useEarlierFilms } from './earlier-posts.ts';
import { POSTS } from './ko-posts.ts';
import { CancelPostButton, ToneLine } from './post-parts.tsx';
import { cancelPost, posts } from './post-store.ts';
import styles from './posts.module.css';

interface ScheduledPostsProps {
  marks: readonly SeenMark[];
  onCanceled(): unknown;
}

/** Names the posts of a video that are still to go out, since they do so beside the one that is about to be sent. */
export function ScheduledPosts({ marks, onCanceled }: ScheduledPostsProps) {
  const jobs = useStore(posts, (all) => all.jobs);
  const earlierOf = useEarlierFilms();
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const now = Date.now();
  const cancel = async (job: SocialJob) => {
    const answer = await cancelPost(job);
    setOutcome(answer.failed ? answer : null);
    await onCanceled();
  };
  return (
    <div className={styles.scheduled}>
      {scheduledPosts(marks, jobs, now).map((job) => (
        <div key={job.id} className={styles.post}>
          <div>
            <ToneLine tone="wait">{`${PLATFORM_NAMES[job.platform]} · ${jobLabel(job, now)}`}</ToneLine>
            {earlierOf(job) && <Chip tone="warn">{POSTS.earlierFilm}</Chip>}
          </div>
          {isChangeable(job, now) && <CancelPostButton job={job} onCancel={() => cancel(job)} />}
        </div>
      ))}
      <OutcomeLine outcome={outcome} />
    </div>
  );
}
