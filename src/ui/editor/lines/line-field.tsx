import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react';
import type { Caption } from '#shared/project/project-types.ts';
import { LINE_FIELD_LABEL } from '../controls/ko-editor.ts';
import { captionEdits } from '../controls/workspace-actions.ts';
import styles from './line-field.module.css';
import type { TextRange } from './script-store.ts';

interface LineFieldProps {
  clipId: string;
  caption: Caption;
  /** The text that is selected at first. Without it, the cursor is at the end. */
  marked?: TextRange;
  /** `next` is the direction in which the user wants to continue editing. */
  onClose: (next?: 1 | -1) => void;
}

/**
 * The field for editing a caption line. React doesn't change its text, because that would interrupt the input of Korean
 * syllables.
 */
export function LineField({ clipId, caption, marked, onClose }: LineFieldProps) {
  const field = useRef<HTMLSpanElement>(null);
  /** The clip and the line when the field opened. The text belongs to them, even if another clip is open now. */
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
    // React may remove the field and add it again immediately.
    opened.current.isDone = false;
    // When the window closes with an open field, its text must be stored before the project is saved.
    const leave = () => latest.current();
    window.addEventListener('pagehide', leave, true);
    return () => {
      window.removeEventListener('pagehide', leave, true);
      // Also stores the text when the clip or panel was closed.
      field.current = element;
      latest.current();
    };
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    const { key, shiftKey, nativeEvent } = event;
    // While a syllable is being composed, Enter and the arrow keys belong to the input method.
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
