import { useEffect } from 'react';
import { editor } from '#ui/editor/project/editor-store.ts';
import { takeArrived } from './ai-lyrics.ts';

/**
 * Opens a worship project on its lyric sheet instead of an empty script, and applies results that arrived while it was
 * closed.
 */
export function Arrival() {
  useEffect(() => {
    const { tab, project } = editor.get();
    if (tab === 'script' && !project.transcript) editor.openTab('lyrics');
    takeArrived();
  }, []);
  return null;
}
