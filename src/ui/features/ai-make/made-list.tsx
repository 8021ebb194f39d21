import { Pause, Play } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import type { AssetItem } from '#media/library/types.ts';
import { AssetThumb, assetFacts, ShelfRow } from '#ui/features/library/asset-row.tsx';
import { SHELF_TEXTS } from '#ui/features/library/ko-library.ts';
import { useLibrary } from '#ui/features/library/library-store.ts';
import { useUserTrackPreview } from '#ui/features/library/user-track-preview.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './ai-make.module.css';
import type { MakeKind } from './ai-request.ts';
import { aiMake, latestResults } from './ai-store.ts';
import { AI_TEXTS, KINDS } from './ko-ai-make.ts';

/** The latest results that are still in the library. */
export function MadeList({ uses }: { uses?: (item: AssetItem) => ReactNode }) {
  const results = useStore(aiMake, (state) => state.results);
  const made = useStore(aiMake, ({ features }) => features?.made) ?? {};
  const items = useLibrary();
  const preview = useUserTrackPreview();
  const list = useRef<HTMLUListElement>(null);
  const seen = useRef(results);
  // Scrolls to a new result, which would be out of view in a low window.
  useEffect(() => {
    if (seen.current !== results) list.current?.firstElementChild?.scrollIntoView({ block: 'nearest' });
  }, [results]);
  const rows = latestResults(results, made).flatMap(({ kind, prompt, path }) => {
    const item = items?.find((each) => each.path === path && !each.hidden);
    return item ? { item, name: prompt || AI_TEXTS.earlier(KINDS[kind as MakeKind]?.name ?? '') } : [];
  });
  const listen = ({ file }: AssetItem) => (
    <IconButton
      icon={preview.isPlaying(file) ? <Pause size={15} /> : <Play size={15} />}
      label={preview.isPlaying(file) ? SHELF_TEXTS.stop : SHELF_TEXTS.listen}
      onClick={() => preview.play(file)}
    />
  );
  const hasEarlier = items?.some(({ path, hidden }) => made[path] && !hidden);
  if (rows.length === 0)
    return <p className={styles.hint}>{hasEarlier ? AI_TEXTS.earlierResults : AI_TEXTS.noResults}</p>;
  return (
    <ul ref={list} className={styles.list} aria-label={AI_TEXTS.results}>
      {rows.map(({ item, name }) => (
        <ShelfRow
          key={item.path}
          thumb={<AssetThumb item={item} />}
          name={name}
          facts={assetFacts(item)}
          tools={item.kind === 'music' && listen(item)}
        >
          {uses?.(item)}
        </ShelfRow>
      ))}
    </ul>
  );
}
