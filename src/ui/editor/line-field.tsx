import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react';
import type { Caption } from '#shared/project/project-types.ts';
import { LINE_FIELD_LABEL } from './ko-editor.ts';
import styles from './line-field.module.css';
import type { TextRange } from './script-store.ts';
import { captionEdits } from './workspace-actions.ts';

interface LineFieldProps {
  clipId: string;
  caption: Caption;
  /** What is marked at first, so that typing replaces it; without it the cursor stands at the end. */
  marked?: TextRange;
  /** `next`: the line to go on with, when the user asked for one. */
  onClose: (next?: 1 | -1) => void;
}

/** A line while one types into it. React leaves its text alone, so a syllable in the making is never disturbed. */
export function LineField({ clipId, caption, marked, onClose }: LineFieldProps) {
  const field = useRef<HTMLSpanElement>(null);
  /** The clip and the line as they were when the field opened: the text belongs there, whatever is open by now. */
  const opened = useRef({ clipId, caption, isDone: false });

  const keep = () => {
    const { current } = opened;
    if (current.isDone) return;
    current.isDone = true;
    captionEdits.apply(current.clipId, [
      { hit: { caption: current.caption }, text: field.current?.textContent ?? current.caption.text },
    ]);
  };
  const latest = useRef(keep);
  latest.current = keep;

  useLayoutEffect(() => {
    const element = field.current!;
    const { text } = opened.current.caption;
    element.textContent = text;
    element.focus();
    const [from, to] = [marked?.from, marked?.to].map((place = text.length) => Math.min(place, text.length));
    const node = element.firstChild ?? element;
    getSelection()?.setBaseAndExtent(node, from!, node, to!);
  }, [marked]);
  useEffect(() => {
    const element = field.current!;
    // The field may be taken away and put back at once.
    opened.current.isDone = false;
    // The window closes with the field open. The project is written right after this.
    const leave = () => latest.current();
    window.addEventListener('pagehide', leave, true);
    return () => {
      window.removeEventListener('pagehide', leave, true);
      // The clip or the panel went away under it.
      field.current = element;
      latest.current();
    };
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    const { key, shiftKey, nativeEvent } = event;
    // Enter and the arrows belong to the syllable while it is being put together.
    if (nativeEvent.isComposing || nativeEvent.keyCode === 229) return;
    if (key !== 'Enter' && key !== 'Tab' && key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    if (key === 'Escape') opened.current.isDone = true;
    keep();
    onClose(key === 'Tab' ? (shiftKey ? -1 : 1) : undefined);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: it stands in the middle of a running line
    <span
      ref={field}
      className={styles.field}
      role="textbox"
      tabIndex={0}
      aria-label={LINE_FIELD_LABEL}
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      spellCheck={false}
      onKeyDown={onKeyDown}
      onPointerDown={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onBlur={() => {
        if (opened.current.isDone) return;
        keep();
        onClose();
      }}
    />
  );
}
