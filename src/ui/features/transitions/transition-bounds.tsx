import { ArrowRight, Link2 } from 'lucide-react';
import { memo, useMemo, useRef, useState } from 'react';
import type { CutTransition } from '#shared/project/project-types.ts';
import { BOUNDARY_TEXTS, TRANSITION_NAMES, TRANSITION_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { momentAt, usePlayhead } from '#ui/editor/playing/playhead.ts';
import { editor, pickedIn, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { type BoundKind, cutBounds } from './cut-bounds.ts';
import { TransitionPicker } from './transition-picker.tsx';
import styles from './transitions.module.css';

export function TransitionBounds() {
  const clip = useClip();
  const picked = useEditor((state) => pickedIn(state, 'transition') ?? pickedIn(state, 'cut'));
  const playing = usePlayhead(({ seconds }) => momentAt(clip, seconds).segmentId);
  const bounds = useMemo(() => cutBounds(clip), [clip]);
  if (bounds.length === 0) return null;
  const current = bounds.some(({ cut }) => cut.id === picked) ? picked : playing;
  return (
    <PanelSection title={`${TRANSITION_TEXTS.title} ${bounds.length}`}>
      <ul className={styles.bounds}>
        {bounds.map(({ cut, index, kind }) => (
          <TransitionBound
            key={cut.id}
            cutId={cut.id}
            index={index}
            kind={kind}
            transition={cut.transitionIn}
            isOn={cut.id === current}
          />
        ))}
      </ul>
    </PanelSection>
  );
}

interface TransitionBoundProps {
  cutId: string;
  index: number;
  kind: BoundKind;
  transition: CutTransition | undefined;
  isOn: boolean;
}

/** Memoised, because a clip without pauses has hundreds of cuts. */
const TransitionBound = memo(function TransitionBound({
  cutId,
  index,
  kind,
  transition,
  isOn,
}: TransitionBoundProps) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  return (
    <li>
      <button
        ref={button}
        type="button"
        title={BOUNDARY_TEXTS[kind]}
        aria-pressed={isOn}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => {
          editor.pick({ kind: 'transition', id: cutId });
          setOpen(!isOpen);
        }}
      >
        <span className="figures">
          {index}
          <ArrowRight size={11} aria-label="→" />
          {index + 1}
        </span>
        {kind === 'joined' && <Link2 size={12} />}
        <span data-none={!transition || undefined}>
          {transition ? TRANSITION_NAMES[transition] : TRANSITION_TEXTS.none}
        </span>
      </button>
      {isOpen && <TransitionPicker anchor={button} cutId={cutId} onClose={() => setOpen(false)} />}
    </li>
  );
});
