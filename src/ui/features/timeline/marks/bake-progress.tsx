import { memo } from 'react';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './marks.module.css';

/** Shows an export's progress as a line over the lanes. The top bar shows it as text. */
export const BakeProgress = memo(function BakeProgress({ clipId }: { clipId: string }) {
  const projectId = useEditor(({ project }) => project.id);
  const percent = useStore(makeJobs, ({ running }) =>
    running?.projectId === projectId && running.clipId === clipId ? running.progress?.percent : undefined,
  );
  return (
    percent !== undefined && <div className={styles.baked} style={{ width: `${percent}%` }} data-baked />
  );
});
