import { useCallback, useEffect, useState } from 'react';
import type { FacebookAsk, FacebookPage, FacebookPost } from '#channel/publish/requests.ts';
import { scheduleText } from '#channel/publish/rules/calendar-days.ts';
import { OpenPostButton } from '#ui/features/posts/post-parts.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import styles from './connections.module.css';
import { FACEBOOK } from './ko-connections.ts';

/** Chooses the page that a Facebook connection posts to, and shows its latest posts. */
export function FacebookPages({ accountId }: { accountId: string }) {
  const [pages, setPages] = useState<FacebookPage[] | null>(null);
  const [currentId, setCurrentId] = useState('');
  const [posts, setPosts] = useState<FacebookPost[] | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const [choosing, setChoosing] = useState<string | null>(null);

  const ask = useCallback(
    async (action: FacebookAsk['action'], pageId?: string) => {
      const answer = await qxDesktop!.shorts.social
        .facebookPages({ accountId, action, pageId })
        .catch(() => null);
      setFailure(answer?.ok ? null : (FACEBOOK.failures[answer?.reason ?? ''] ?? FACEBOOK.failures.failed!));
      return answer?.ok ? answer : null;
    },
    [accountId],
  );

  useEffect(() => {
    void ask('list').then((answer) => {
      setPages(answer?.pages ?? null);
      setCurrentId(answer?.currentPageId ?? '');
    });
  }, [ask]);

  useEffect(() => {
    let isShown = true;
    setPosts(null);
    if (currentId) void ask('posts').then((answer) => isShown && setPosts(answer?.posts ?? null));
    return () => {
      isShown = false;
    };
  }, [ask, currentId]);

  async function choose(id: string) {
    if (choosing || id === currentId) return;
    setChoosing(id);
    if (await ask('select', id)) setCurrentId(id);
    setChoosing(null);
  }

  return (
    <div className={styles.more}>
      {pages && <span>{FACEBOOK.pages}</span>}
      {pages && (
        <div className={styles.pages}>
          {pages.map(({ id, name, picture }) => (
            <Button key={id} pressed={id === currentId} busy={choosing === id} onClick={() => choose(id)}>
              {picture ? <img src={picture} alt="" /> : <i aria-hidden>{[...name][0]}</i>}
              {name}
            </Button>
          ))}
          {pages.length === 0 && FACEBOOK.noPages}
        </div>
      )}
      {posts && <span>{FACEBOOK.posts}</span>}
      {posts && (
        <ul className={styles.posts}>
          {posts.map(({ id, message, createdTime, picture, permalink }) => (
            <li key={id}>
              {picture && <img src={picture} alt="" />}
              <p>{message}</p>
              {createdTime && <time className="figures">{scheduleText(createdTime)}</time>}
              {permalink && <OpenPostButton url={permalink} />}
            </li>
          ))}
          {posts.length === 0 && <li>{FACEBOOK.noPosts}</li>}
        </ul>
      )}
      <OutcomeLine outcome={failure ? { text: failure, failed: true } : null} />
    </div>
  );
}
