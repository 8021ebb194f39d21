import { X } from 'lucide-react';
import { useState } from 'react';
import { scheduleText } from '#channel/publish/rules/calendar-days.ts';
import type { EarlierPost } from '#channel/publish/rules/earlier-films.ts';
import { hasShape } from '#shared/project/clip-digest.ts';
import { PLATFORM_NAMES } from '#shared/social.ts';
import { useFollowedClip } from '#ui/editor/films/clips-now.ts';
import { setDesign } from '#ui/editor/looks/edit-look.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { useEarlierPosts, useOpenClipPosts, useProjectPosts } from '#ui/features/posts/earlier-posts.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { posts, useSendGuard } from '#ui/features/posts/post-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Slots } from '#ui/places/feature.ts';
import { go } from '#ui/places/place.ts';
import { currentFilm, newestFilm } from './hand-off.ts';
import { EARLIER, VIDEO } from './ko-publish.ts';
import { replaceFilms } from './newer-film.ts';
import styles from './publish.module.css';

interface EarlierFilmProps {
  post: EarlierPost;
  onOutcome(outcome: Outcome): void;
}

/** Says that a post still has an earlier film, and offers the newer one. */
export function EarlierFilm({ post, onOutcome }: EarlierFilmProps) {
  const { job, film, hasNewer, canReplace } = post;
  const off = useSendGuard() && POSTS.sendingOther;
  const [isBusy, setBusy] = useState(false);
  const openClip = () => go({ screen: 'editor', projectId: film.projectId, clipId: film.clipId });
  const replace = async () => {
    setBusy(true);
    const newer = await newestFilm(film.projectId, film.clipId, film.choices?.aspect);
    if (newer) onOutcome(await replaceFilms([post], newer));
    else openClip();
    setBusy(false);
  };
  return (
    <div className={styles.wrap}>
      <Chip tone="warn">{EARLIER.film}</Chip>
      {!canReplace && job.status !== 'failed' && <small>{EARLIER.fixed}</small>}
      {canReplace && (
        <Button kind="quiet" off={!isBusy && off} busy={isBusy} onClick={hasNewer ? replace : openClip}>
          {hasNewer ? EARLIER.replace : VIDEO.openClip}
        </Button>
      )}
    </div>
  );
}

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
  const earlier = useOpenClipPosts();
  const off = useSendGuard() && POSTS.sendingOther;
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const [isClosed, setClosed] = useState(false);
  const { aspect = '9:16' } = useClip().design;
  const changeable = earlier.filter(({ canReplace }) => canReplace);
  const replaceable = changeable.filter(({ film }) => hasShape(film, aspect));
  // A post keeps its shape. Its film can be made anew once the clip has that shape again.
  const otherShape = replaceable.length === 0 ? changeable[0]?.film.choices?.aspect : undefined;
  const replace = async () => {
    setBusy(true);
    const film = await currentFilm();
    const outcome = film && (await replaceFilms(replaceable, film));
    if (outcome?.failed) setFailure(outcome.text);
    else if (outcome) editor.say(outcome.text);
    setBusy(false);
  };
  const close = () => (failure ? setFailure(null) : setClosed(true));
  const [first] = earlier;
  if (isClosed || !(failure || first)) return null;
  const where = first && PLATFORM_NAMES[first.job.platform];
  const text = first && EARLIER.posts(scheduleText(first.job.scheduledAt!), where!, earlier.length);
  return (
    <StatusRow warns text={failure ?? text!}>
      {!failure && otherShape ? (
        <Button onClick={() => setDesign({ aspect: otherShape })}>{EARLIER.reshape(otherShape)}</Button>
      ) : failure || replaceable.length === 0 ? (
        <Button kind="quiet" onClick={() => go({ screen: 'schedule' })}>
          {EARLIER.calendar}
        </Button>
      ) : (
        <Button busy={isBusy} off={!isBusy && off} onClick={replace}>
          {replaceable.every(({ hasNewer }) => hasNewer) ? EARLIER.replace : EARLIER.remake}
        </Button>
      )}
      {!isBusy && <IconButton icon={<X size={15} />} label={EARLIER.close} onClick={close} />}
    </StatusRow>
  );
}

/** Leads from new films to the posts that still have the earlier ones. */
export function EarlierBatch({ projectId, clipIds, onLeave }: Slots['batch-done']) {
  useProjectPosts(projectId);
  const jobs = useStore(posts, (state) => state.jobs);
  const earlierOf = useEarlierPosts();
  const count = jobs.filter((job) => {
    const post = earlierOf(job);
    return post?.canReplace && post.film.projectId === projectId && clipIds.includes(post.film.clipId);
  }).length;
  const show = () => {
    onLeave();
    go({ screen: 'schedule' });
  };
  return count > 0 && <Button onClick={show}>{EARLIER.batch(count)}</Button>;
}
