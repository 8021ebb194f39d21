import { useMemo, useState } from 'react';
import { isCommentCard, withoutCards } from '#editing/layers/comment-cards.ts';
import {
  commentLayerCommands,
  MAX_COMMENTS,
  regenerateComments,
  untouchedCards,
} from '#editing/layers/comment-layers.ts';
import { mixedCommentLines, toneCommentLines } from '#editing/layers/comment-lines.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Layer, MotionLayer } from '#shared/project/project-types.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { choicesOf, Segmented, Slider } from '#ui/kit/controls/fields.tsx';
import styles from '../elements.module.css';
import { newLayerStart, showEntered, whyNoLayer } from '../insert-layers.ts';
import { panelView } from '../panel-view.ts';
import { COMMENT_TEXTS, TONE_NAMES } from './ko-comments.ts';
import { surroundingsOf } from './surroundings.ts';

type Tone = keyof typeof TONE_NAMES;

/** A new set replaces the generated cards. Those that the user has changed or moved stay. */
function withoutUntouched(clip: Clip): { rest: Clip; removals: EditCommand[] } {
  const gone = new Set<Layer>(untouchedCards(clip, surroundingsOf(withoutCards(clip))));
  const layers = clip.design.layers?.filter((layer) => !gone.has(layer));
  return {
    rest: { ...clip, design: { ...clip.design, layers } },
    removals: [...gone].map(({ id }) => ({ type: 'remove-layer', clipId: clip.id, layerId: id })),
  };
}

export function CommentPicker() {
  const clip = useClip();
  const [tone, setTone] = useState<Tone>('mix');
  const [count, setCount] = useState(4);
  const items = useMemo(
    () => (tone === 'mix' ? mixedCommentLines(clip, count) : toneCommentLines(clip, tone, count)),
    [clip, tone, count],
  );
  const { rest, removals } = useMemo(() => withoutUntouched(clip), [clip]);
  const why = useEditor((state) => whyNoLayer({ ...state, clip: rest }));
  const add = () => {
    const from = newLayerStart(clip);
    const options = { ...surroundingsOf(rest), theme: 'white', from };
    const { commands, dropped } = commentLayerCommands(rest, items, options);
    const undo = editor.dispatchAll([...removals, ...commands]);
    editor.say(COMMENT_TEXTS.added(commands.length, dropped), { undo });
    panelView.set({ picker: null });
    const cards = commands.map(({ layer }) => layer);
    // The card at the playhead can begin a little beside it, because times are rounded.
    const [shown] = cards.toSorted((one, other) => Math.abs(one.from - from) - Math.abs(other.from - from));
    if (shown) showEntered(shown);
  };
  return (
    <div className={styles.block}>
      <Segmented label={COMMENT_TEXTS.tone} value={tone} choices={choicesOf(TONE_NAMES)} onChange={setTone} />
      <LookRow label={COMMENT_TEXTS.count}>
        <div className={styles.form}>
          <Slider label={COMMENT_TEXTS.count} value={count} min={1} max={MAX_COMMENTS} onChange={setCount} />
          {COMMENT_TEXTS.some(count)}
        </div>
      </LookRow>
      <Button off={why} onClick={add}>
        {(removals.length > 0 ? COMMENT_TEXTS.replace : COMMENT_TEXTS.put)(items.length)}
      </Button>
      <p className={styles.hint}>{COMMENT_TEXTS.hint}</p>
      <ul className={styles.comments}>
        {items.map(({ nick, text }) => (
          <li key={text}>
            <span className={styles.hint}>{nick}</span>
            {text}
          </li>
        ))}
      </ul>
    </div>
  );
}

export function CommentSettings({ layer }: { layer: MotionLayer }) {
  if (!isCommentCard(layer)) return null;
  const again = () => {
    const clip = editor.get().clip!;
    const { commands, count, kept } = regenerateComments(clip, layer.id, surroundingsOf(withoutCards(clip)));
    const undo = editor.dispatchAll(commands);
    editor.say(COMMENT_TEXTS.remade(count, kept), { undo });
  };
  return (
    <div className={styles.block}>
      <Button onClick={again}>{COMMENT_TEXTS.again}</Button>
      <p className={styles.hint}>{COMMENT_TEXTS.againHint}</p>
    </div>
  );
}
