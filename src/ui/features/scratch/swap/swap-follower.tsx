import { useEffect } from 'react';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { followCards } from './scene-cards.ts';
import { followSwaps } from './swap-flow.ts';

export function SwapFollower() {
  const projectId = useEditor(({ project }) => project.id);
  useEffect(() => followSwaps(projectId), [projectId]);
  useEffect(() => followCards(projectId), [projectId]);
  return null;
}
