import { useEffect } from 'react';
import { useEditor } from '#ui/editor/editor-store.ts';
import { followSwaps } from './swap-flow.ts';

/** Applies the results of replaced scenes, whichever tab is open. */
export function SwapFollower() {
  const projectId = useEditor(({ project }) => project.id);
  useEffect(() => followSwaps(projectId), [projectId]);
  return null;
}
