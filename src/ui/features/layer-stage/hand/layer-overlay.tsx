import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { layersActUnder } from '#editing/picked.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { isLayerOn } from '#layers/model/layers-at-moment.ts';
import { roundTo } from '#shared/numbers.ts';
import { coversAll, isAssLayer, resizedFields } from '#shared/project/layers/layer-kinds.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { pickedByFocus } from '#ui/editor/controls/picked-by-focus.ts';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import type { BoxFacts } from '#ui/editor/layers/layer-actions.ts';
import { layerPixelRect } from '#ui/editor/layers/layer-boxes.ts';
import { filmLayers, pickedOnStage, pictureRatios } from '#ui/editor/layers/shown-layers.ts';
import { editor, useEditor, usePickedId } from '#ui/editor/project/editor-store.ts';
import { openLayer } from '#ui/features/elements/insert-layers.ts';
import { layerName } from '#ui/features/elements/layer-name.ts';
import { captionSurfaceSnapshot, type SurfaceSnapshot } from '#ui/features/stage/texts/caption-surface.ts';
import { FloatingToolbar } from '#ui/features/stage/texts/floating-toolbar.tsx';
import { LayerGhost, placeOf } from '#ui/features/stage/texts/text-still.tsx';
import { stageBoxTip } from '#ui/features/stage/view/ko-view.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import { useStore } from '#ui/kit/state/store.ts';
import type { OverlayProps } from '#ui/places/stage-parts.ts';
import { HAND_TEXTS } from '../ko-layer-stage.ts';
import { layerGesture, pickLayer } from '../layer-gesture.ts';
import styles from './hand.module.css';
import { keyEdits } from './key-edits.ts';
import { LayerToolbar } from './layer-toolbar.tsx';
import { anchorRangeOf, prepareMotionRanges } from './motion-range.ts';
import { type Dragged, movedLayer, resizedLayer, snapLinesOf } from './place-drag.ts';

const SNAP_PX = 6;
const WHOLE = { x: 1, y: 1 };
/** Milliseconds between the arrival of a new subtitle document and its drawing. */
const DRAWN_AFTER_MS = 90;
/** Ends the wait, because a drag that changed nothing causes no new document. */
const LONGEST_MS = 1500;

/**
 * Layers drawn by the subtitle renderer, which is too slow for dragging. A picture of them follows the pointer instead.
 * Effects are excluded because they cover too large an area.
 */
const isWritten = (layer: Layer) => isAssLayer(layer) && layer.kind !== 'effect';

interface Drag extends Dragged {
  id: string;
  start: Box;
  ghost: SurfaceSnapshot | null;
  /** The subtitle document from the end of the drag, which doesn't contain the change yet. */
  outdated?: StageCaptions;
}

function factsOf(
  layer: Layer,
  { playRes, layerRects }: StageCaptions,
  ratios: Record<string, number>,
): BoxFacts {
  const ratio = 'path' in layer ? ratios[layer.path] : undefined;
  const boxOf = (one: Layer) =>
    layerPixelRect(one, { width: playRes.x, height: playRes.y }, { ratio, text: layerRects[layer.id] });
  const { w, h } = boxOf({ ...layer, fill: undefined } as Layer);
  return { box: boxOf(layer), hPerW: h / w, unmeasured: 'path' in layer && !ratio };
}

export function LayerOverlay({ live }: OverlayProps) {
  const captions = useStore(live, (view) => view.document.captions);
  const own = useEditor(({ clip, tab }) => (layersActUnder(tab) ? clip?.design.layers : undefined));
  const second = useStore(live, (view) => (own ? view.second : null));
  const pickedId = usePickedId('layer');
  const locked = useEditor((state) => state.layersLocked);
  const ratios = useStore(pictureRatios, (known) => known);
  const [drag, setDrag] = useState<Drag | null>(null);
  const frame = useRef<HTMLDivElement>(null);

  const on = second === null ? [] : filmLayers(own, captions).filter((layer) => isLayerOn(layer, second));
  const boxed = on.map(({ id }) => {
    const layer = own!.find((each) => each.id === id)!;
    const facts = factsOf(layer, captions!, ratios);
    const box = drag?.id === id ? drag.rect : facts.box;
    return { layer, facts, box, area: roundTo(facts.box.w * facts.box.h, 6) };
  });
  // Smaller layers come on top, because they couldn't be clicked otherwise.
  const shown = boxed.toSorted((one, other) => other.area - one.area);
  const picked = shown.find(({ layer }) => layer.id === pickedId);

  useEffect(() => actions.provide(keyEdits), []);
  const hasMotion = on.some(({ kind }) => kind === 'motion');
  useEffect(() => {
    if (hasMotion) prepareMotionRanges();
  }, [hasMotion]);
  const movable = picked && !locked && !coversAll(picked.layer) ? picked.facts.box : null;
  useLayoutEffect(() => {
    pickedOnStage.set({ box: movable });
    return () => pickedOnStage.set({ box: null });
  }, [movable]);

  const hasGhost = Boolean(drag?.ghost);
  useLayoutEffect(() => {
    if (!hasGhost) return;
    live.coverTexts(true);
    return () => live.coverTexts(false);
  }, [live, hasGhost]);
  const outdated = drag?.outdated;
  const isPlaying = second === null;
  useEffect(() => {
    if (!outdated) return;
    const wait = isPlaying ? 0 : captions === outdated ? LONGEST_MS : DRAWN_AFTER_MS;
    const timer = setTimeout(() => setDrag(null), wait);
    return () => clearTimeout(timer);
  }, [outdated, captions, isPlaying]);

  const press = (layer: Layer, start: Box, rule: typeof movedLayer) => (event: PointerEvent<HTMLElement>) => {
    const { clip } = editor.get();
    if (!clip || !captions || event.button !== 0) return;
    event.stopPropagation();
    pickLayer(layer.id);
    const { clientX, clientY, currentTarget } = event;
    const { width, height } = frame.current!.getBoundingClientRect();
    const { playRes } = captions;
    const others = shown.filter((other) => other.layer.id !== layer.id).map(({ box }) => box);
    const snap = { ...snapLinesOf(others), distance: { x: SNAP_PX / width, y: SNAP_PX / height } };
    const gesture = layerGesture(clip.id, layer.id);
    const piece = {
      x: start.x * playRes.x,
      y: start.y * playRes.y,
      w: start.w * playRes.x,
      h: start.h * playRes.y,
    };
    // Right after a drag, the texts are still drawn at their old place.
    const takesGhost = isWritten(layer) && drag === null;
    let last: Drag | null = null;
    startDrag(event, currentTarget, {
      onMove(to) {
        if (locked || coversAll(layer)) return;
        const by = { x: (to.clientX - clientX) / width, y: (to.clientY - clientY) / height };
        const ghost =
          last?.ghost ?? (takesGhost ? captionSurfaceSnapshot(live.texts(), piece, playRes) : null);
        const dragged = rule(layer, start, by, to.shiftKey ? undefined : snap, anchorRangeOf(layer, clip));
        last = { ...dragged, id: layer.id, start, ghost };
        setDrag(last);
        if (!ghost) gesture.update(last.patch);
      },
      onEnd({ moved, canceled }) {
        if (!moved) openLayer(layer.id);
        else if (locked) editor.say(OFF_TEXTS.layersLocked);
        if (last && !canceled) gesture.update(last.patch);
        gesture.end({ canceled });
        const outdated = live.get().document.captions ?? captions;
        setDrag(last?.ghost && !canceled ? { ...last, outdated } : null);
      },
    });
  };

  const isDragging = drag !== null && !outdated;
  const { x: lineX = null, y: lineY = null } = isDragging ? drag.lines : {};
  return (
    <div ref={frame} className={styles.boxes}>
      {drag?.ghost && captions && (
        <LayerGhost
          ghost={drag.ghost}
          playRes={captions.playRes}
          shift={{
            dx: (drag.rect.x - drag.start.x) * captions.playRes.x,
            dy: (drag.rect.y - drag.start.y) * captions.playRes.y,
            scale: drag.rect.w / drag.start.w,
          }}
        />
      )}
      {shown.map(({ layer, box, area }) => (
        <button
          key={layer.id}
          type="button"
          className={styles.box}
          data-stage-layer={layer.id}
          data-over-texts={(area < 0.5 && (isWritten(layer) || layer.id === pickedId)) || undefined}
          data-still={locked || coversAll(layer) || undefined}
          data-behind={(layer.kind === 'effect' && coversAll(layer)) || undefined}
          aria-label={layerName(layer)}
          aria-pressed={layer.id === pickedId}
          title={stageBoxTip(locked)}
          style={placeOf(box, WHOLE)}
          {...pickedByFocus({ kind: 'layer', id: layer.id })}
          onPointerDown={press(layer, box, movedLayer)}
          // Handles keyboard presses only. Pointer presses are handled above, where they are distinguished from drags.
          onClick={(event) => event.detail === 0 && openLayer(layer.id)}
          onDoubleClick={() => openLayer(layer.id, { toWrite: true })}
        />
      ))}
      {picked && !locked && resizedFields(picked.layer).length > 0 && (
        <span
          role="presentation"
          className={styles.corner}
          title={HAND_TEXTS.corner}
          style={{
            left: percentInside(picked.box.x + picked.box.w),
            top: percentInside(picked.box.y + picked.box.h),
          }}
          onPointerDown={press(picked.layer, picked.box, resizedLayer)}
        />
      )}
      {lineX !== null && <i className={styles.line} style={placeOf({ x: lineX, y: 0, w: 0, h: 1 }, WHOLE)} />}
      {lineY !== null && <i className={styles.line} style={placeOf({ x: 0, y: lineY, w: 1, h: 0 }, WHOLE)} />}
      {picked && !isDragging && (
        <FloatingToolbar
          find={() => frame.current?.querySelector('[data-stage-layer][aria-pressed="true"]') ?? null}
          frame={() => frame.current}
          placeKey={JSON.stringify([pickedId, picked.box])}
        >
          <LayerToolbar layer={picked.layer} facts={picked.facts} />
        </FloatingToolbar>
      )}
    </div>
  );
}

/** Keeps a handle inside the visible area. */
const percentInside = (share: number) => `min(${share * 100}%, 100% - 5px)`;
