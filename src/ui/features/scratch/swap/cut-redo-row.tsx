/*
 * Draws one or two buttons that order a scene anew, with a text field for a note to go with the
 * order. Buttons and the Enter key both end in press, which hands the note to the action's run.
 * The note lives either with the caller or in the row's own state, and with fold the field appears
 * only while the toggle is open.
 */
import { MessageSquareText, Video, WandSparkles } from 'lucide-react';
import { type HTMLAttributes, type KeyboardEvent, useState } from 'react';
import { SWAP_TEXTS } from '#editing/scratch/made/ko-swap.ts';
import { oneLine } from '#editing/scratch/text.ts';
import { WISH_MAX } from '#shared/scratch/swap.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import styles from './swap.module.css';

export interface RedoAction {
  label: string;
  /**
   * Reason why the action can't run; if set, it turns the button off and press ignores the action.
   */
  why?: string;
  run(note: string): unknown;
}

interface CutRedoRowProps extends HTMLAttributes<HTMLDivElement> {
  scene: RedoAction;
  clip?: RedoAction;
  placeholder: string;
  busy: boolean;
  /** Hides the note's text field behind a toggle. */
  fold?: boolean;
  /** If undefined, the row manages the note itself and clears it after each press. */
  note?: string;
  onNote?(note: string): void;
}

export function CutRedoRow({
  scene,
  clip,
  placeholder,
  busy,
  fold = true,
  note,
  onNote,
  ...rest
}: CutRedoRowProps) {
  const [own, setOwn] = useState('');
  const [isOpen, setOpen] = useState(false);
  const text = note ?? own;
  const off = busy && SWAP_TEXTS.busy;

  function press({ why, run }: RedoAction): void {
    // Enter reaches this without going through a button, so the buttons' off state alone wouldn't
    // hold it back.
    if (busy || why) return;
    setOwn('');
    setOpen(false);
    // text still has the value from this render, so clearing the state above doesn't empty the
    // note that is sent.
    run(oneLine(text, WISH_MAX));
  }
  function onKeyDown(event: KeyboardEvent): void {
    // While Korean is being composed, Enter belongs to the input method and mustn't send a
    // half-typed note.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') press(scene);
    if (event.key !== 'Escape' || !fold) return;
    // Escape closes just the field here; handlers further up don't get to see it.
    event.stopPropagation();
    setOpen(false);
  }
  const box = (
    <TextField
      className={fold ? styles.foldedNote : styles.note}
      label={SWAP_TEXTS.wish}
      placeholder={placeholder}
      maxLength={WISH_MAX}
      autoFocus={fold}
      disabled={busy}
      value={text}
      onChange={onNote ?? setOwn}
      onKeyDown={onKeyDown}
    />
  );

  return (
    <div {...rest} className={styles.redo}>
      {!fold && box}
      <Button icon={<WandSparkles size={15} />} off={off || scene.why} onClick={() => press(scene)}>
        {scene.label}
      </Button>
      {clip && (
        <Button kind="quiet" icon={<Video size={15} />} off={off || clip.why} onClick={() => press(clip)}>
          {clip.label}
        </Button>
      )}
      {fold && (
        <IconButton
          icon={<MessageSquareText size={15} />}
          label={SWAP_TEXTS.say}
          title={isOpen ? SWAP_TEXTS.closeSay : undefined}
          aria-expanded={isOpen}
          data-filled={text !== '' || undefined}
          off={off}
          onClick={() => setOpen(!isOpen)}
        />
      )}
      {fold && isOpen && box}
    </div>
  );
}
