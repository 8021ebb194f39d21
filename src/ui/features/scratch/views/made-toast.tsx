import { Toast } from '#ui/kit/popup.tsx';
import { useStore } from '#ui/kit/store.ts';
import { go, usePlace } from '#ui/places/place.ts';
import { RESULT } from '../ko-scratch.ts';
import { madeNews } from '../made-news.ts';

const close = () => madeNews.set({ news: null });

/** It stays until it is answered: a scene without a voice must not be found out only after posting. */
export function MadeToast() {
  const news = useStore(madeNews, (state) => state.news);
  const place = usePlace();
  if (!news) return null;
  const { projectId, lacks } = news;
  if (place.projectId === projectId) return lacks && <Toast text={lacks} onClose={close} />;
  const open = () => {
    if (!lacks) close();
    go({ screen: 'editor', projectId });
  };
  return (
    <Toast
      text={[RESULT.ready, lacks].filter(Boolean).join(' · ')}
      action={{ label: RESULT.open, onClick: open }}
      onClose={close}
    />
  );
}
