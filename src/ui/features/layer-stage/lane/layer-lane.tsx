import { createElement, type PointerEvent, useRef, useState } from 'react';
import type { Edge } from '#editing/cuts/trim-drag.ts';
import { cutSpans, joinedLength } from '#shared/project/cuts/cut-times.ts';
import { LAYER_SNAP_PX } from '#shared/project/editor-limits.ts';
import { clipSpeed, type Layer } from '#shared/project/project-types.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { pickedByFocus } from '#ui/editor/controls/picked-by-focus.ts';
import { layerEdgeDrag } from '#ui/editor/layers/layer-drag.ts';
import { LAYER_FACES } from '#ui/editor/layers/layer-faces.ts';
import { playheadOutput } from '#ui/editor/layers/spread-layer.ts';
import { editor, useEditor, usePickedId } from '#ui/editor/project/editor-store.ts';
import { openLayer, showLayer } from '#ui/features/elements/insert-layers.ts';
import { layerName } from '#ui/features/elements/layer-name.ts';
import { LayerPicture } from '#ui/features/elements/layer-picture.tsx';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import type { LaneProps } from '#ui/places/stage-parts.ts';
import { HAND_TEXTS } from '../ko-layer-stage.ts';
import { layerGesture, pickLayer } from '../layer-gesture.ts';
import styles from './lane.module.css';
import { cutBorders, layerSecondAt, movedSpan, partsOn } from './lane-times.ts';
import { layerRows } from './layer-rows.ts';

/** Rows lower than this show no text, because it would be unreadable. */
const READABLE_PX = 14;

/** Shows when each layer is visible. The user can drag a layer's block or its ends. */
export function LayerLane({ clip, axis, scale, facts }: LaneProps) {
  const layers = useEditor((state) => state.clip?.design.layers) ?? [];
  const pickedId = usePickedId('layer');
  const locked = useEditor((state) => state.layersLocked);
  /** All layers keep their rows during a drag. `line` is the place on the ruler that the block has snapped to. */
  const [drag, setDrag] = useState<{ rows: number[]; line: number | null } | null>(null);
  /** Counts the presses of a double-click. The track captures the pointer, so the block itself gets no such event. */
  const presses = useRef(0);
  const now = layerRows(layers);
  const rows = drag && Math.max(...drag.rows) <= Math.max(...now.rows) ? drag.rows : now.rows;
  const px = (seconds: number) => seconds * scale.pxPerSecond;

  const press = (layer: Layer, edge?: Edge) => (event: PointerEvent<HTMLElement>) => {
    event.stopPropagation();
    if (event.button !== 0) return;
    pickLayer(layer.id);
    const { scroller, track, pxPerSecond, snap } = facts.current;
    const pressed = (event.clientX - track.getBoundingClientRect().left) / pxPerSecond;
    const zoom = { pxPerSecond: pxPerSecond / (axis.kind === 'output' ? clipSpeed(clip) : 1) };
    const others = layers.filter(({ id }) => id !== layer.id).flatMap(({ from, to }) => [from, to]);
    const near = [...cutBorders(clip), playheadOutput(clip), ...others];
    const gesture = layerGesture(clip.id, layer.id);
    startDrag(event, scroller, {
      scrolls: 'x',
      onMove({ deltaPx, shiftKey }) {
        if (locked) return;
        const by =
          layerSecondAt(axis, clip, pressed + deltaPx / pxPerSecond) - layerSecondAt(axis, clip, pressed);
        const candidates = snap === shiftKey ? [] : near;
        const pointerOutput = by + (edge === 'start' ? layer.from : Math.min(layer.to, joinedLength(clip)));
        const { patch, snapped } = edge
          ? layerEdgeDrag({ layer, edge, pointerOutput, segments: cutSpans(clip), candidates, zoom })
          : movedSpan(layer, by, joinedLength(clip), candidates, LAYER_SNAP_PX / zoom.pxPerSecond);
        const span = { from: layer.from, to: layer.to, ...patch };
        // A pinned layer always covers the whole clip, so changing its time unpins it.
        if (!layer.pinned || span.from !== layer.from || span.to !== layer.to)
          gesture.update({ ...span, pinned: null });
        const [part] = snapped === null ? [] : partsOn(axis, clip, { from: snapped, to: snapped + 1 });
        setDrag({ rows, line: part?.from ?? null });
      },
      onEnd({ moved, canceled }) {
        setDrag(null);
        gesture.end({ canceled });
        if (canceled) return;
        if (!moved && presses.current === 2) openLayer(layer.id, { toWrite: true });
        else if (!moved) showLayer(layer);
        else if (locked) editor.say(OFF_TEXTS.layersLocked);
      },
    });
  };

  return (
    <div className={styles.lane} data-locked={locked || undefined}>
      {layers.flatMap((layer, place) =>
        partsOn(axis, clip, layer).map(({ from, to }, part, parts) => (
          <div
            // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
            key={`${layer.id} ${part}`}
            className={styles.block}
            data-lane-layer={layer.id}
            data-kind={layer.kind}
            style={{
              translate: `${px(from)}px ${rows[place]! * now.rowPx}px`,
              width: px(to - from),
              height: now.rowPx,
            }}
          >
            <button
              type="button"
              aria-label={layerName(layer)}
              aria-pressed={layer.id === pickedId}
              title={layerName(layer)}
              {...pickedByFocus({ kind: 'layer', id: layer.id })}
              onPointerDown={press(layer)}
              onClick={(event) => event.detail === 0 && showLayer(layer)}
              onMouseDown={({ detail }) => {
                presses.current = detail;
              }}
            >
              {now.rowPx >= READABLE_PX && (
                <>
                  <LayerPicture
                    layer={layer}
                    icon={createElement(LAYER_FACES[layer.kind].icon, { size: 12 })}
                  />
                  {layerName(layer)}
                </>
              )}
            </button>
            {part === 0 && (
              <span data-edge="start" title={HAND_TEXTS.edge} onPointerDown={press(layer, 'start')} />
            )}
            {part === parts.length - 1 && (
              <span data-edge="end" title={HAND_TEXTS.edge} onPointerDown={press(layer, 'end')} />
            )}
          </div>
        )),
      )}
      {drag?.line != null && <i className={styles.line} style={{ left: px(drag.line) }} />}
    </div>
  );
}
