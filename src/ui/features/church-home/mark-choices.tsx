import { mediaSrc } from '#shared/media-src.ts';
import styles from './church-home.module.css';
import { useChurch } from './church-store.ts';
import { HEAD, MARKS_LABEL } from './ko-church.ts';

export function MarkChoices({ chosen, onPick }: { chosen: string | undefined; onPick(path: string): void }) {
  const { church, marks } = useChurch();
  const own = church?.mark ? [{ ...church.mark, label: HEAD.mark }] : [];
  const choices = [...own, ...marks.filter(({ path }) => path !== church?.mark?.path)];
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a grid in every engine
    <div className={styles.marks} role="group" aria-label={MARKS_LABEL}>
      {choices.map(({ path, url, label }) => (
        <button
          key={path}
          type="button"
          title={label}
          aria-label={label}
          aria-pressed={path === chosen}
          onClick={() => onPick(path)}
        >
          <img src={mediaSrc(url)} alt="" decoding="async" draggable={false} />
        </button>
      ))}
    </div>
  );
}
