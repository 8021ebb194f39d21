import { useEffect, useRef } from 'react';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { go, usePlace } from '#ui/places/place.ts';
import { RESULT } from '../ko-scratch.ts';
import { madeNews } from '../made-news.ts';

const close = () => madeNews.set({ news: null });

/**
 * Stays until the user closes it or opens the project, so that a scene without a voice isn't noticed only after
 * posting.
 */
export function MadeToast() {
  const news = useStore(madeNews, (state) => state.news);
  const place = usePlace();
  const isInProject = news !== null && place.projectId === news.projectId;
  const wasInProject = useRef(false);
  useEffect(() => {
    if (wasInProject.current && !isInProject) close();
    wasInProject.current = isInProject;
  }, [isInProject]);
  if (!news) return null;
  const { projectId, lacks } = news;
  if (isInProject) return lacks && <Toast text={lacks} onClose={close} />;
  const open = () => go({ screen: 'editor', projectId });
  return (
    <Toast
      text={[RESULT.ready, lacks].filter(Boolean).join(' · ')}
      action={{ label: RESULT.open, onClick: open }}
      onClose={close}
    />
  );
}
