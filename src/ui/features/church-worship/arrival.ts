import { useEffect } from 'react';
import { editor } from '#ui/editor/project/editor-store.ts';

/** Opens a worship project on its lyric sheet instead of an empty script. */
export function Arrival() {
  useEffect(() => {
    const { tab, project } = editor.get();
    if (tab === 'script' && !project.transcript) editor.openTab('lyrics');
  }, []);
  return null;
}
