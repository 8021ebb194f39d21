import { X } from 'lucide-react';
import { useMemo, useState } from 'react';
import { outdatedNote } from '#editing/script/follow-words.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';

/** Shown below the stage until a text that still says what was corrected is changed, or the user closes it. */
export function OutdatedRow() {
  const clips = useEditor((state) => state.project.clips);
  const notes = useMemo(() => clips.map(outdatedNote), [clips]);
  const [closed, setClosed] = useState<readonly string[]>([]);
  // What was put right is told again when it comes back.
  const stillClosed = closed.filter((each) => notes.includes(each));
  if (stillClosed.length < closed.length) setClosed(stillClosed);
  const note = notes.find((each) => each && !closed.includes(each));
  if (!note) return null;
  return (
    <StatusRow warns text={note}>
      <IconButton
        icon={<X size={15} />}
        label={MAKE_TEXTS.close}
        onClick={() => setClosed([...closed, note])}
      />
    </StatusRow>
  );
}
