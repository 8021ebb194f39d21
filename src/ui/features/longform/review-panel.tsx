import { Check, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import { type ReviewAction, reviewKeyAction } from '#editing/longform/review.ts';
import { isReviewEdit, type ReviewItem, reviewItems } from '#editing/longform/review-items.ts';
import { clockText } from '#shared/time-text.ts';
import { lengthOf, playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Chip, Key, PanelState } from '#ui/kit/controls/panel.tsx';
import { LONG, REVIEW } from './ko-long-cut.ts';
import styles from './longform.module.css';
import { approveReviewItems, rejectReviewItem } from './review-actions.ts';
import { ReviewStyles } from './review-styles.tsx';

/** Playback starts this many seconds before an item. */
const LEAD_SECONDS = 1;

export function ReviewPanel() {
  const clip = useClip();
  const transcript = useEditor(({ project }) => project.transcript);
  const items = useMemo(() => (transcript ? reviewItems(clip, transcript) : []), [clip, transcript]);
  const [wanted, setPlace] = useState(0);
  const place = Math.min(wanted, items.length - 1);
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => list.current?.focus({ preventScroll: true }), []);
  useEffect(() => void list.current?.children[place]?.scrollIntoView({ block: 'nearest' }), [place]);

  // Uses the last cut that shows the moment, because the opening may also contain it.
  const playedAt = ({ at }: ReviewItem) => {
    const cut = clip.segments.findLast(({ sourceStart, sourceEnd }) => sourceStart <= at && at < sourceEnd);
    return secondsOf(clip, { sourceSeconds: at, segmentId: cut?.id ?? null });
  };
  const goTo = (next: number) => {
    if (!items[next]) return;
    setPlace(next);
    playhead.seek(playedAt(items[next]));
  };
  const ACTIONS: Record<ReviewAction, (item: ReviewItem) => void> = {
    next: () => goTo(place + 1),
    prev: () => goTo(place - 1),
    approve: (item) => approveReviewItems([item]),
    reject: rejectReviewItem,
    play(item) {
      playhead.seek(playedAt(item) - LEAD_SECONDS);
      playhead.play();
    },
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, code, metaKey, ctrlKey, altKey } = event;
    if (key === 'Enter' && event.target !== list.current) return;
    // Holding A down approves nothing here, and must not trigger the editor's own shortcut.
    if (reviewKeyAction({ key, code, metaKey, ctrlKey, altKey })) event.preventDefault();
    const action = reviewKeyAction(event);
    if (action && items[place]) ACTIONS[action](items[place]);
  };
  /** After a click, keyboard control continues from that row. */
  const pressed = (at: number, action: 'approve' | 'reject') => (event: { stopPropagation(): void }) => {
    event.stopPropagation();
    setPlace(at);
    ACTIONS[action](items[at]!);
    list.current?.focus({ preventScroll: true });
  };

  const { plan } = clip;
  return (
    <div className={styles.review}>
      <header>
        {plan && (
          <strong className="figures">
            {LONG.lengths(clockText(plan.sourceSeconds), clockText(lengthOf(clip)))}
          </strong>
        )}
        {plan?.summary && <p title={plan.summary}>{plan.summary}</p>}
        {!items.every(isReviewEdit) && <ReviewStyles />}
        {items.length > 0 && (
          <div>
            {REVIEW.count(items.length)}
            <Button onClick={() => approveReviewItems(items)}>{REVIEW.all}</Button>
          </div>
        )}
      </header>
      {/* Kept even when empty, so that a last key press isn't handled by the editor. */}
      <div
        ref={list}
        className={styles.items}
        role="listbox"
        tabIndex={0}
        aria-label={REVIEW.list}
        aria-activedescendant={items[place]?.key}
        onKeyDown={onKeyDown}
      >
        {items.map((item, at) => (
          // biome-ignore lint/a11y: the list holds the focus and the keys
          <div
            key={item.key}
            id={item.key}
            role="option"
            aria-selected={at === place}
            onClick={() => goTo(at)}
          >
            <time className="figures">{clockText(playedAt(item))}</time>
            <Chip tone={isReviewEdit(item) ? 'warn' : 'ok'}>{REVIEW.kinds[item.kind]}</Chip>
            <span title={item.text}>{item.text}</span>
            <IconButton
              tabIndex={-1}
              icon={<Check size={16} />}
              label={isReviewEdit(item) ? REVIEW.cut : REVIEW.lay}
              onClick={pressed(at, 'approve')}
            />
            <IconButton
              tabIndex={-1}
              icon={<X size={16} />}
              label={REVIEW.reject}
              onClick={pressed(at, 'reject')}
            />
          </div>
        ))}
        {items.length === 0 && <PanelState kind="empty" title={REVIEW.none} text={REVIEW.noneNext} />}
      </div>
      <footer>
        {REVIEW.keys.map(([key, name]) => (
          <span key={key}>
            <Key>{key}</Key> {name}
          </span>
        ))}
      </footer>
    </div>
  );
}
