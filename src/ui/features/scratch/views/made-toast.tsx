import { useEffect } from 'react';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { go, usePlace } from '#ui/places/place.ts';
import { RESULT } from '../ko-scratch.ts';
import { madeNews } from '../made-news.ts';

const SHOWN_MS = 8000;

/** Tells that a video is finished, and in its project what it lacks. The bell keeps both. */
export function MadeToast() {
  const news = useStore(madeNews, (state) => state.news);
  const isInProject = usePlace().projectId === news?.projectId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a message is shown as long after the screen has changed
  useEffect(() => {
    const timer = setTimeout(() => madeNews.set({ news: null }), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [news, isInProject]);
  if (!news) return null;
  const { projectId, lacks } = news;
  if (isInProject) return lacks && <Toast text={lacks} />;
  const open = () => go({ screen: 'editor', projectId });
  return (
    <Toast
      text={[RESULT.ready, lacks].filter(Boolean).join(' · ')}
      action={{ label: RESULT.open, onClick: open }}
    />
  );
}
