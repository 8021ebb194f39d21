import { useEffect } from 'react';
import { editor } from '#ui/editor/editor-store.ts';
import { takeArrived } from './ai-lyrics.ts';

/** A worship project opens on its sheet instead of an empty script, and takes an answer that came while it was closed. */
export function Arrival() {
  useEffect(() => {
    const { tab, project } = editor.get();
    if (tab === 'script' && !project.transcript) editor.openTab('lyrics');
    takeArrived();
  }, []);
  return null;
}
