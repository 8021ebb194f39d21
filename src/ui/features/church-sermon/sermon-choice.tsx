import { BookOpen } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '#ui/kit/controls/button.tsx';
import { Select } from '#ui/kit/controls/fields.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { chosenSermon } from './chosen-sermon.ts';
import { CHOICE } from './ko-sermon.ts';
import styles from './sermon.module.css';
import { followSermons, reloadSermons, sermonList } from './sermon-list.ts';

/** Lets the user choose the sermon in the next video. Renders nothing for guests and for churches without sermons. */
export function SermonChoice() {
  useEffect(followSermons, []);
  const { sermons, trouble } = useStore(sermonList, (state) => state);
  const chosen = useStore(chosenSermon, (state) => state.sermon);
  const isListed = !chosen || sermons.some(({ id }) => id === chosen.id);
  const rows = isListed ? sermons : [{ date: null, ...chosen }, ...sermons];
  if (rows.length === 0 && !trouble) return null;
  const choose = (id: string) => {
    chosenSermon.set({ sermon: rows.find((row) => row.id === id) ?? null });
    if (trouble === 'gone') sermonList.set({ trouble: null });
  };
  return (
    <div className={styles.choice}>
      <BookOpen size={15} />
      {rows.length > 0 && (
        <>
          <strong>{CHOICE.label}</strong>
          <Select
            label={CHOICE.label}
            value={chosen?.id ?? ''}
            choices={[
              { value: '', label: CHOICE.none },
              ...rows.map((row) => ({ value: row.id, label: CHOICE.row(row) })),
            ]}
            onChange={choose}
          />
        </>
      )}
      <span role="status">{CHOICE[trouble ?? (chosen ? 'chosen' : 'why')]}</span>
      {trouble === 'failed' && <Button onClick={() => void reloadSermons()}>{CHOICE.retry}</Button>}
    </div>
  );
}
