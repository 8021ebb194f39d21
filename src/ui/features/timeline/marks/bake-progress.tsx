import { memo } from 'react';
import { makeJobs } from '#ui/editor/workspace-actions.ts';
import { useStore } from '#ui/kit/store.ts';
import styles from './marks.module.css';

/** Over the lanes: how much of this clip's film is made. The top bar says it in words. */
export const BakeProgress = memo(function BakeProgress({ clipId }: { clipId: string }) {
  const percent = useStore(makeJobs, ({ running }) =>
    running?.clipId === clipId ? running.progress?.percent : undefined,
  );
  return (
    percent !== undefined && <div className={styles.baked} style={{ width: `${percent}%` }} data-baked />
  );
});
