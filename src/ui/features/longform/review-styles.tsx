import { useEffect } from 'react';
import type { ReviewLooks } from '#editing/longform/review.ts';
import { asRecord } from '#shared/record.ts';
import { savedStyles } from '#ui/features/elements/text/saved-styles.ts';
import { Select } from '#ui/kit/controls/fields.tsx';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { REVIEW } from './ko-long-cut.ts';
import styles from './longform.module.css';

const KEY = 'qx.longform.styles';
const KINDS = ['point', 'chapter'] as const;

const chosen = createStore<Record<string, unknown>>(asRecord(readKept(KEY)) ?? {});
const styleOf = (kind: string) => savedStyles.get().find(({ id }) => id === chosen.get()[kind]);

export const reviewLooks = (): ReviewLooks =>
  Object.fromEntries(KINDS.map((kind) => [kind, styleOf(kind)?.look]));

export function ReviewStyles() {
  const saved = useStore(savedStyles, (list) => list);
  useStore(chosen, (ids) => ids);
  useEffect(savedStyles.ensure, []);
  if (saved.length === 0) return null;
  const choices = [{ id: '', name: REVIEW.plainStyle }, ...saved];
  return (
    <section className={styles.looks}>
      {KINDS.map((kind) => (
        <Select
          key={kind}
          label={REVIEW.style(REVIEW.kinds[kind])}
          value={styleOf(kind)?.id ?? ''}
          choices={choices.map(({ id, name }) => ({ value: id, label: `${REVIEW.kinds[kind]}: ${name}` }))}
          onChange={(id) => {
            chosen.set({ [kind]: id });
            writeKept(KEY, chosen.get());
          }}
        />
      ))}
    </section>
  );
}
