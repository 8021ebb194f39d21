import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { projectList } from '#ui/features/home/home-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { go, goHome } from '#ui/places/place.ts';
import { NEWS, NEWS_TEXTS } from './ko-news.ts';
import styles from './news.module.css';
import { markNewsSeen, news } from './news-store.ts';
import type { NewsItem } from './whats-new.ts';

interface NewsProps {
  items: readonly NewsItem[];
  onSee: (item: NewsItem) => void;
}

/** Opens the feature in the first project with a clip, or the home screen if there is none. */
async function see({ tab }: NewsItem): Promise<void> {
  await projectList.refresh();
  const project = projectList.get().rows?.find(({ clipCount }) => clipCount > 0);
  if (project) go({ screen: 'editor', projectId: project.id, id: tab });
  else goHome();
}

function WhatsNewDialog({ items, onSee, onClose }: NewsProps & { onClose: () => void }) {
  const [page, setPage] = useState(0);
  const place = Math.min(page, items.length - 1);
  const item = items[place];
  if (!item) return null;
  const isLast = place === items.length - 1;
  return (
    <Dialog
      title={NEWS_TEXTS.title}
      onClose={onClose}
      actions={
        <>
          {place > 0 && (
            <IconButton
              icon={<ChevronLeft size={16} />}
              label={NEWS_TEXTS.previous}
              onClick={() => setPage(place - 1)}
            />
          )}
          {!isLast && (
            <IconButton
              icon={<ChevronRight size={16} />}
              label={NEWS_TEXTS.next}
              onClick={() => setPage(place + 1)}
            />
          )}
          <Button onClick={() => onSee(item)}>{NEWS_TEXTS.see}</Button>
          {isLast && (
            <Button kind="main" onClick={onClose}>
              {NEWS_TEXTS.ok}
            </Button>
          )}
        </>
      }
    >
      <span className={`${styles.page} figures`}>{NEWS_TEXTS.page(place + 1, items.length)}</span>
      <h3 className={styles.name}>{item.name}</h3>
      <p>{item.line}</p>
    </Dialog>
  );
}

function WhatsNewList({ items, onSee }: NewsProps) {
  return (
    <section>
      <h1>{NEWS_TEXTS.title}</h1>
      <ul className={styles.list}>
        {items.map((item) => (
          <li key={item.id}>
            <div>
              <h3>{item.name}</h3>
              <p>{item.line}</p>
            </div>
            <Button onClick={() => onSee(item)}>{NEWS_TEXTS.see}</Button>
          </li>
        ))}
      </ul>
    </section>
  );
}

export function NewsWindow() {
  const items = useStore(news, (state) => state.items);
  const onSee = (item: NewsItem) => {
    markNewsSeen();
    void see(item);
  };
  return <WhatsNewDialog items={items} onSee={onSee} onClose={markNewsSeen} />;
}

export const NewsScreen = () => <WhatsNewList items={NEWS} onSee={see} />;
