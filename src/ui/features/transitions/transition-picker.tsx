import { type RefObject, useMemo } from 'react';
import {
  moveDissolveFallsBack,
  type PreviewShot,
  previewFrameTimes,
  previewShot,
  transitionCuts,
  transitionPair,
} from '#editing/cuts/cut-transitions.ts';
import { SFX_CATALOG } from '#media/sfx-catalog.ts';
import {
  type CutTransition,
  clipSpeed,
  TRANSITIONS,
  type TransitionLength,
} from '#shared/project/project-types.ts';
import { TRANSITION_NAMES, TRANSITION_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LookGrid } from '#ui/editor/looks/look-grid.tsx';
import { useSourceFrames } from '#ui/editor/looks/source-frames.tsx';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Select } from '#ui/kit/controls/fields.tsx';
import { placeAbove } from '#ui/kit/popups/place-above.ts';
import { Popover } from '#ui/kit/popups/popup.tsx';
import { cutBounds, everywhereCommands, transitionOf } from './cut-bounds.ts';
import { tellApart } from './tell-apart.ts';
import { TransitionPreview } from './transition-preview.tsx';
import styles from './transitions.module.css';

type Card = CutTransition | 'none';

const CARDS = (['none', ...TRANSITIONS] as const).map((id) => ({
  id,
  name: id === 'none' ? TRANSITION_TEXTS.none : TRANSITION_NAMES[id],
}));
const LENGTHS = (['short', 'normal', 'long'] as const).map((value) => ({
  value,
  label: TRANSITION_TEXTS.lengths[value],
}));
const SOUNDS = [
  { value: '', label: TRANSITION_TEXTS.noSound },
  ...SFX_CATALOG.filter(({ category }) => category === 'transition').map(({ id, label }) => ({
    value: id,
    label: label.replace(/^\S+ /, ''),
  })),
];

interface TransitionPickerProps {
  anchor: RefObject<HTMLElement | null>;
  /** The cut that begins with the transition; never the clip's first. */
  cutId: string;
  onClose: () => void;
}

export function TransitionPicker({ anchor, cutId, onClose }: TransitionPickerProps) {
  const clip = useClip();
  const index = clip.segments.findIndex(({ id }) => id === cutId);
  const cut = clip.segments[index];
  const sourceDuration = useEditor(({ project }) => project.source?.durationSeconds ?? 0);
  const { transition, length, sound } = cut
    ? transitionOf(cut)
    : { transition: null, length: null, sound: null };
  const previews = usePreviews(index, length, sourceDuration);
  if (!cut || index < 1) return null;

  const at = { clipId: clip.id, segmentId: cutId };
  const everywhere = everywhereCommands(clip, cut);
  const others = cutBounds(clip).filter((bound) => bound.cut.id !== cutId);
  const isSame = others.every((bound) => {
    const other = transitionOf(bound.cut);
    return other.transition === transition && other.length === length && other.sound === sound;
  });
  return (
    <Popover anchor={anchor} label={TRANSITION_TEXTS.picker} place={placeAbove} onClose={onClose}>
      <div className={styles.picker}>
        {previews.taker}
        <div className={styles.kinds}>
          <LookGrid<Card>
            label={TRANSITION_TEXTS.picker}
            cards={CARDS}
            activeId={transition ?? 'none'}
            aspect={16 / 9}
            minWidth={80}
            picture={(id) => previews.of(id)}
            onPick={(id) =>
              editor.dispatch({
                type: 'set-segment-transition',
                ...at,
                transition: id === 'none' ? null : id,
              })
            }
          />
        </div>
        {moveDissolveFallsBack(clip, sourceDuration, cutId) && <p>{TRANSITION_TEXTS.stands}</p>}
        <div className={styles.style}>
          <Segmented
            label={TRANSITION_TEXTS.length}
            value={length ?? 'normal'}
            choices={LENGTHS}
            disabled={!transition}
            onChange={(value) =>
              editor.dispatch({
                type: 'set-segment-transition-style',
                ...at,
                length: value === 'normal' ? null : value,
              })
            }
          />
          <Select
            label={TRANSITION_TEXTS.sound}
            value={sound ?? ''}
            choices={SOUNDS}
            disabled={!transition}
            onChange={(value) =>
              editor.dispatch({ type: 'set-segment-transition-sound', ...at, sound: value || null })
            }
          />
        </div>
        {others.length > 0 && (
          <Button
            off={isSame && TRANSITION_TEXTS.everywhereSame}
            onClick={() => {
              editor.dispatchAll(everywhere);
              editor.say(TRANSITION_TEXTS.applied(others.length + 1), { undo: true });
            }}
          >
            {TRANSITION_TEXTS.everywhere}
          </Button>
        )}
      </div>
    </Popover>
  );
}

/** Plays every transition with the pictures around a boundary. */
function usePreviews(index: number, length: TransitionLength | null, sourceDuration: number) {
  const clip = useClip();
  const src = useEditor(({ project }) => project.source?.playbackUrl ?? '');
  const speed = clipSpeed(clip);
  const cuts = useMemo(() => transitionCuts(clip), [clip]);
  const { before, after, shots } = useMemo(() => {
    const pairOf = (kind: CutTransition) => transitionPair(cuts, index, kind, length, sourceDuration)!;
    // The moving transition uses the pictures of all others, and some more.
    const times = previewFrameTimes(pairOf('move-dissolve'), speed);
    const kinds = TRANSITIONS.map((kind) => [kind, previewShot(pairOf(kind), speed)] as const);
    const plain = previewShot(pairOf('zoom'), speed);
    const hard = { ...plain, frames: plain.frames.map((frame) => ({ ...frame, transition: null })) };
    return {
      before: [...times.tail, ...times.before],
      after: times.after,
      shots: new Map<Card, PreviewShot>([['none', hard], ...kinds]),
    };
  }, [cuts, index, length, sourceDuration, speed]);
  const { frames, taker } = useSourceFrames(src, [before, after]);
  const shown = useMemo(() => tellApart(frames, before, after), [frames, before, after]);
  const of = (kind: Card) => shown.size > 0 && <TransitionPreview shot={shots.get(kind)!} frames={shown} />;
  return { taker, of };
}
