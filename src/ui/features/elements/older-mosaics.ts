import { useEffect } from 'react';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { notePlaces } from './follow-covers.ts';

/** Draws nothing. Mosaics of older projects only hide a box on the frame, until their places are noted. */
export function OlderMosaics() {
  const clipId = useEditor(({ clip }) => clip?.id);
  useEffect(() => {
    const { project } = editor.get();
    const { measured } = notePlaces({ project, clipIds: clipId ? [clipId] : [] });
    for (const command of measured) editor.amend(command);
  }, [clipId]);
  return null;
}
