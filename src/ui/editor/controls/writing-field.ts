import { type RefObject, useEffect, useRef } from 'react';
import type { Picked } from '#editing/picked.ts';
import { editor, useEditor } from '../project/editor-store.ts';

/**
 * For the field that holds the text of something that can be picked. It takes the focus when the user wants to write
 * there, because the letters would otherwise be taken for shortcuts.
 */
export function useWritingField<Field extends HTMLInputElement | HTMLTextAreaElement>(
  kind: Picked['kind'],
  id?: string,
): RefObject<Field | null> {
  const field = useRef<Field>(null);
  const isWanted = useEditor(
    ({ picked, isWriting }) => isWriting && picked?.kind === kind && picked.id === id,
  );
  useEffect(() => {
    if (!isWanted || !field.current) return;
    field.current.focus();
    field.current.select();
    editor.pick(editor.get().picked);
  }, [isWanted]);
  return field;
}
