import { X } from 'lucide-react';
import { useState } from 'react';
import { isChangeable, scheduleText } from '#channel/publish/rules/calendar-days.ts';
import { PLATFORM_NAMES } from '#shared/social.ts';
import { useFollowedClip } from '#ui/editor/films/clips-now.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { useEarlierFilms, useOpenClipPosts, useProjectPosts } from '#ui/features/posts/earlier-posts.ts';
import { posts } from '#ui/features/posts/post-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Slots } from '#ui/places/feature.ts';
import { go } from '#ui/places/place.ts';
import { EARLIER } from './ko-publish.ts';

/** Tells in the editor that posts will go out with a film from before a correction. */
export function EarlierPosts() {
  const { id } = useClip();
  const projectId = useEditor(({ project }) => project.id);
  useProjectPosts(projectId);
  const hasPosts = useStore(posts, ({ ledger }) =>
    ledger.entries.some(({ film }) => film?.projectId === projectId && film.clipId === id),
  );
  useFollowedClip(hasPosts);
  return <ClipPosts key={id} />;
}

function ClipPosts() {
  const [first, ...others] = useOpenClipPosts();
  const [isClosed, setClosed] = useState(false);
  if (isClosed || !first) return null;
  const { id, platform, scheduledAt } = first;
  return (
    <StatusRow
      warns
      text={EARLIER.posts(scheduleText(scheduledAt!), PLATFORM_NAMES[platform], others.length)}
    >
      <Button kind="quiet" onClick={() => go({ screen: 'schedule', id })}>
        {EARLIER.calendar}
      </Button>
      <IconButton icon={<X size={15} />} label={EARLIER.close} onClick={() => setClosed(true)} />
    </StatusRow>
  );
}

/** Leads from new films to the posts that still have the earlier ones. */
export function EarlierBatch({ projectId, clipIds, onLeave }: Slots['batch-done']) {
  useProjectPosts(projectId);
  const jobs = useStore(posts, (state) => state.jobs);
  const earlierOf = useEarlierFilms();
  const outdated = jobs.filter((job) => {
    const film = isChangeable(job, Date.now()) ? earlierOf(job) : null;
    return film?.projectId === projectId && clipIds.includes(film.clipId);
  });
  const [first] = outdated;
  const show = () => {
    onLeave();
    go({ screen: 'schedule', id: first!.id });
  };
  return first && <Button onClick={show}>{EARLIER.batch(outdated.length)}</Button>;
}
