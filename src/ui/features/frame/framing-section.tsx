import { type PointerEvent, useLayoutEffect, useMemo, useRef } from 'react';
import {
  type FramePart,
  MAX_VIDEO_ZOOM,
  MIN_VIDEO_ZOOM,
  type Segment,
} from '#shared/project/project-types.ts';
import { FRAME_TEXTS, LOOK_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import { useSourceFrames } from '#ui/editor/looks/source-frames.tsx';
import { usePlayhead } from '#ui/editor/playing/playhead.ts';
import { onlyThisCut } from '#ui/editor/project/cut-scope.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { sceneOf } from '#ui/features/stage/picture/cut-scene.ts';
import { drawShown } from '#ui/features/stage/picture/draw-plan.ts';
import { type StageScene, shownSize, storedRect } from '#ui/features/stage/picture/stage-plan.ts';
import { ROUNDED_ROOM } from '#ui/features/stage/texts/stage-keys.ts';
import { dragFraming } from '#ui/features/stage/video/drag-framing.ts';
import {
  type FramingEditor,
  framingEditorProps,
  framingVariantOf,
  windowOf,
  zoomCommand,
} from '#ui/features/stage/video/framing-editor.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { Scope } from './controls.tsx';
import styles from './frame.module.css';
import { FRAMING_TEXTS } from './ko-frame.ts';

interface FramingProps {
  cut: Segment;
  /** Any frame of the source. */
  picture: HTMLCanvasElement | undefined;
}

/** Chooses which part of the source is visible, for the whole clip or for the cut at the playhead. */
export function Framing({ cut, picture }: FramingProps) {
  const clip = useClip();
  const { design } = clip;
  // Uses the source's size until its picture has loaded, so that nothing below moves.
  const size = useEditor(({ project }) => picture ?? project.source);
  const scene = useMemo(() => size && sceneOf(design, size, 1080, cut), [design, size, cut]);
  useStore(onlyThisCut, (chosen) => chosen.framing);
  const variant = scene && framingVariantOf(clip, cut, scene);
  const framing = scene && framingEditorProps(clip, cut, variant!, scene);
  if (!scene?.plan.parts[0] || !framing) return null;

  const { zoom = 1, alignX = 50, alignY = 50 } = framing.frame;
  const window = windowOf(scene, scene.plan.parts[0]);
  const changed = (change: FramePart) => framing.commandFor({ zoom, alignX, alignY, ...change });
  const isMoved = !framing.isFound && (zoom !== 1 || alignX !== 50 || alignY !== 50);
  const axes = [
    { axis: 'alignX', label: FRAME_TEXTS.across, value: alignX, room: 1 - window.w },
    { axis: 'alignY', label: FRAME_TEXTS.down, value: alignY, room: 1 - window.h },
  ];
  return (
    <PanelSection
      title={FRAME_TEXTS.place}
      aside={
        isMoved && (
          <Button kind="quiet" onClick={() => editor.dispatch(changed({ zoom: 1, alignX: 50, alignY: 50 }))}>
            {LOOK_TEXTS.reset}
          </Button>
        )
      }
    >
      {(clip.segments.length > 1 || cut.frame) && (
        <Scope
          setting="framing"
          isOwn={variant === 'cut'}
          onClip={() =>
            editor.dispatch({ type: 'set-segment-frame', clipId: clip.id, segmentId: cut.id, frame: null })
          }
        />
      )}
      <LookSlider
        label={FRAME_TEXTS.zoom}
        value={zoom}
        min={MIN_VIDEO_ZOOM}
        max={MAX_VIDEO_ZOOM}
        step={0.05}
        name="videoZoom"
        commandFor={(next) => zoomCommand(framing, window, next)}
      >
        {FRAME_TEXTS.times(zoom)}
      </LookSlider>
      {axes.map(({ axis, label, value, room }) => (
        <LookSlider
          key={axis}
          label={label}
          value={value}
          min={0}
          max={100}
          off={room > ROUNDED_ROOM ? null : FRAME_TEXTS.stuck}
          name="videoAlign"
          commandFor={(next) => changed({ [axis]: next })}
        >
          {value - 50}
        </LookSlider>
      ))}
      {(window.w < 1 - ROUNDED_ROOM || window.h < 1 - ROUNDED_ROOM) && (
        <SourceView cut={cut} scene={scene} framing={framing} />
      )}
    </PanelSection>
  );
}

interface SourceViewProps extends Pick<FramingProps, 'cut'> {
  scene: StageScene;
  framing: FramingEditor;
}

function SourceView({ cut, scene, framing }: SourceViewProps) {
  const src = useEditor(({ project }) => project.source?.playbackUrl ?? '');
  // Rounded, and kept during playback, because taking a picture of the source is slow.
  const middle = Math.round(cut.sourceStart + cut.sourceEnd) / 2;
  const second = useRef(middle);
  if (!usePlayhead(({ playing }) => playing)) second.current = middle;
  const { frames, taker } = useSourceFrames(src, [[second.current]]);
  const [picture] = frames.values();
  const canvas = useRef<HTMLCanvasElement>(null);
  const { whole, parts } = scene.plan;
  useLayoutEffect(() => {
    if (!picture) return;
    const { turn, mirrored, natural } = scene;
    const stored = storedRect(whole, shownSize(natural, turn), turn, mirrored);
    drawShown(canvas.current!.getContext('2d')!, picture, stored, { ...whole, x: 0, y: 0 }, scene);
  }, [picture, scene, whole]);
  const window = windowOf(scene, parts[0]!);
  const drag = (event: PointerEvent<HTMLElement>) => {
    const { width, height } = canvas.current!.getBoundingClientRect();
    dragFraming(event, framing, window, { x: -1 / width, y: -1 / height });
  };
  const [left, top, width, height] = [window.x, window.y, window.w, window.h].map(
    (share) => `${100 * share}%`,
  );
  return (
    <div className={styles.source} role="presentation" title={FRAMING_TEXTS.window} onPointerDown={drag}>
      {taker}
      <canvas ref={canvas} width={whole.w} height={whole.h} />
      <span style={{ left, top, width, height }} />
    </div>
  );
}
