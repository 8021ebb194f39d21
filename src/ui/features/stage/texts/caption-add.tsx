/*
 * Offers a button on the paused stage that opens an input for a new caption. Opening stores the
 * clip, segment and source time, and while that place is set the input replaces the button. The
 * input can finish by Enter, Escape, loss of focus or unmounting, and a shared flag lets only the
 * first of these count. Closing also tells whether the focus goes back to the button.
 */
import { Plus } from 'lucide-react';
import { type CSSProperties, type KeyboardEvent, useCallback, useEffect, useRef, useState } from 'react';
import { tidy } from '#editing/script/speech.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { MAX_CAPTION_CHARS } from '#shared/project/editor-limits.ts';
import { actions, keyOf } from '#ui/editor/controls/workspace-actions.ts';
import { momentAt, playhead, usePlayhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { COVERED } from '../chrome/chrome-layouts.ts';
import { guidePrefs } from '../chrome/guide-prefs.ts';
import { useIsShort } from '../chrome/stage-guides.tsx';
import { CAPTION_BLOCK_TEXTS, STAGE_TEXTS } from '../ko-stage.ts';
import { type CaptionAddBlock, captionAddSpot } from './caption-spot.ts';
import styles from './stage-texts.module.css';

interface NewCaptionPlace {
  clipId: string;
  segmentId: string;
  at: SourceSeconds;
}

/** `place` is where the input was opened. The text is added there, even if something else is shown now. */
export type OnAddCaption = (text: string, place: NewCaptionPlace) => void;

/** Moves the input above the area covered by a platform's texts, while that is shown. */
function useAboveChrome(): CSSProperties | undefined {
  // Null when the input can stay where the stylesheet puts it: no dead zone is shown and no
  // platform is chosen.
  const keepBottom = useStore(guidePrefs, ({ deadzone, platform }) =>
    deadzone || platform !== 'none' ? COVERED[platform].bottom : null,
  );
  // `useIsShort` stands first, so the hook is called in every render, whatever `keepBottom` is.
  if (!useIsShort() || keepBottom === null) return undefined;
  // A covered share of 0.2 becomes 20.0% of the height, plus a gap of 8 pixels.
  return { bottom: `calc(${(keepBottom * 100).toFixed(1)}% + 8px)` };
}

/** A button that adds a caption where there is none. It renders with each new document. */
export function CaptionAdd({ onAdd }: { onAdd: OnAddCaption }) {
  // Null hides the button, 'free' enables it, and any other value is the reason it is shown but
  // off. The result is a plain value, so the moving playhead causes no render while the answer
  // stays the same.
  const spot = usePlayhead((head): CaptionAddBlock | 'free' | null => {
    const { clip } = editor.get();
    if (head.playing || !clip) return null;
    const { sourceSeconds, segmentId } = momentAt(clip, head.seconds);
    const found = captionAddSpot(clip, sourceSeconds, segmentId);
    return found && (found.block ?? 'free');
  });
  const [place, setPlace] = useState<NewCaptionPlace | null>(null);
  const style = useAboveChrome();
  // Works out the moment again when called, instead of relying on the last render. Where no
  // segment is found, nothing opens.
  const open = useCallback(() => {
    const { clip } = editor.get();
    if (!clip) return;
    const { sourceSeconds, segmentId } = momentAt(clip, playhead.get().seconds);
    if (segmentId) setPlace({ clipId: clip.id, segmentId, at: sourceSeconds });
  }, []);
  useEffect(() => actions.provide({ addCaption: open }), [open]);
  const pill = useRef<HTMLButtonElement>(null);
  const [refocus, setRefocus] = useState(false);
  // The button doesn't exist while the input is open, so it can be focused only after the render
  // that brings it back. The flag is then cleared, so that the next close can set it off again.
  useEffect(() => {
    if (refocus) pill.current?.focus();
    setRefocus(false);
  }, [refocus]);

  // Checked before `spot`, so the input and its text survive when playback starts or the playhead
  // moves.
  if (place) {
    const close = (again: boolean) => {
      setPlace(null);
      setRefocus(again);
    };
    return <CaptionAddInput place={place} style={style} onAdd={onAdd} onClose={close} />;
  }
  if (!spot) return null;
  return (
    <Button
      ref={pill}
      className={styles.add}
      style={style}
      data-caption-add
      icon={<Plus size={14} />}
      off={spot === 'free' ? null : CAPTION_BLOCK_TEXTS[spot]}
      title={`${STAGE_TEXTS.addCaption} (${keyOf('addCaption')})`}
      onClick={open}
    >
      {STAGE_TEXTS.addCaption}
    </Button>
  );
}

function CaptionAddInput({
  place,
  style,
  onAdd,
  onClose,
}: {
  place: NewCaptionPlace;
  style: CSSProperties | undefined;
  onAdd: OnAddCaption;
  /** `refocus`: the focus returns to the button. */
  onClose: (refocus: boolean) => void;
}) {
  const input = useRef<HTMLInputElement>(null);
  // A ref instead of state, because closing can set off a blur and a cleanup before another
  // render, and both must see the new value.
  const isDone = useRef(false);
  /** Adds the typed text once, and returns whether there was any. */
  const add = (text: string) => {
    if (isDone.current) return false;
    isDone.current = true;
    const clean = tidy(text);
    if (clean) onAdd(clean, place);
    return clean !== '';
  };
  // The cleanup below belongs to the first render; through this ref it still calls the newest
  // `add`, with the current `onAdd`.
  const latest = useRef(add);
  latest.current = add;
  useEffect(() => {
    // Kept in a variable, because React has already cleared the ref when the cleanup runs.
    const field = input.current!;
    isDone.current = false;
    field.focus();
    // Also adds the text when the stage or clip closes.
    return () => void latest.current(field.value);
  }, []);

  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // Keeps typed keys such as Space and the arrows, which also control playback, from handlers
    // further up.
    event.stopPropagation();
    // While Hangul is being composed, Enter only confirms the syllable. Browsers report key code
    // 229 for keys that the input method handles.
    if (event.nativeEvent.isComposing || event.nativeEvent.keyCode === 229) return;
    if (event.key === 'Escape') {
      // Set before closing, or the cleanup would add the text that the user has just discarded.
      isDone.current = true;
      onClose(true);
    }
    // With text, the caption is added and the button isn't focused; with an empty field, the focus
    // returns to it.
    if (event.key === 'Enter') onClose(!add(event.currentTarget.value));
  };
  return (
    <input
      ref={input}
      className={styles.newCaption}
      style={style}
      data-caption-add-input
      aria-label={STAGE_TEXTS.newCaption}
      placeholder={STAGE_TEXTS.typeCaption}
      maxLength={MAX_CAPTION_CHARS}
      autoComplete="off"
      spellCheck={false}
      onKeyDown={onKeyDown}
      onBlur={(event) => {
        // After Enter or Escape the input is already closing, and a second `onClose` would
        // overwrite their choice of focus.
        if (isDone.current) return;
        add(event.target.value);
        onClose(false);
      }}
    />
  );
}
