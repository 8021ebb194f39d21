import type { PointerEvent } from 'react';
import type { PickedKind } from '#editing/picked.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { type Clip, MAX_DUAL_SPLIT, MIN_DUAL_SPLIT, type Segment } from '#shared/project/project-types.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { beginDragStep } from '#ui/editor/project/drag-step.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { STAGE_TEXTS } from '../ko-stage.ts';
import type { LiveStage } from '../picture/live-stage.ts';
import type { StagePart, StageScene } from '../picture/stage-plan.ts';
import { nudgeSegmentFrame, pulledFrame } from '../texts/stage-keys.ts';
import { dragFraming } from './drag-framing.ts';
import {
  dualEditorProps,
  type FramingEditor,
  framingEditorProps,
  framingVariantOf,
  windowOf,
  zoomCommand,
} from './framing-editor.ts';
import { PlacedVideo } from './placed-video.tsx';
import styles from './video.module.css';
import { VideoBox } from './video-box.tsx';

const ON_STAGE: ReadonlySet<PickedKind> = new Set(['title', 'shown-caption', 'layer']);

/**
 * The picture itself. A click plays or pauses. While the user sets its place, it can be dragged, resized and moved by
 * keyboard.
 */
export function VideoSurface({ live }: { live: LiveStage }) {
  const isPlaced = useEditor((state) => state.tab === 'layout');
  const isDual = useEditor(({ clip }) => Boolean(clip?.design.dualFrame));
  const scene = useStore(live, (view) => (isPlaced ? view.scene : null));
  const press = () => {
    const { picked } = editor.get();
    if (picked && ON_STAGE.has(picked.kind)) editor.pick(null);
    else playhead.toggle();
  };
  const [first, second] = scene?.plan.parts ?? [];
  if (scene && first && second) return <TwoFrames scene={scene} />;
  if (scene?.plan.video?.place) return <PlacedVideo live={live} scene={scene} />;
  // In a layout with two people, a person who fills the frame alone keeps the framing of their own frame.
  if (scene && first && !isDual) {
    return (
      <FramedVideo
        scene={scene}
        part={first}
        label={STAGE_TEXTS.frame}
        framingOf={(clip, cut) => framingEditorProps(clip, cut, framingVariantOf(clip, cut, scene), scene)}
      />
    );
  }
  // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the play button
  return <div role="presentation" className={styles.surface} data-stage-bare onClick={press} />;
}

interface FramedVideoProps {
  scene: StageScene;
  part: StagePart;
  label: string;
  framingOf(clip: Clip, cut: Segment): FramingEditor | null;
}

function FramedVideo({ scene, part, label, framingOf }: FramedVideoProps) {
  const window = windowOf(scene, part);
  const framingNow = () => {
    const { clip } = editor.get();
    const cut = clip?.segments.find(({ id }) => id === scene.cut.id);
    return clip && cut ? framingOf(clip, cut) : null;
  };
  return (
    <VideoBox
      scene={scene}
      dest={part.dest}
      label={label}
      tip={STAGE_TEXTS.frameKeys}
      onDrag={(event) => {
        const framing = framingNow();
        const { width, height } = event.currentTarget.getBoundingClientRect();
        if (framing) dragFraming(event, framing, window, { x: window.w / width, y: window.h / height });
      }}
      onPull={(event, growth) => {
        const framing = framingNow();
        if (!framing) return;
        const step = beginDragStep(framing.keyBase);
        startDrag(event, event.currentTarget, {
          onMove(to) {
            const { zoom = 1 } = pulledFrame(framing.frame, growth(to));
            step.send(zoomCommand(framing, window, zoom));
          },
          onEnd: step.end,
        });
      }}
      onKey={(key, shift) => {
        const framing = framingNow();
        const frame = framing && nudgeSegmentFrame(framing.frame, window, key, shift);
        if (!frame) return false;
        if (frame === framing.frame) return true;
        const { zoom = 1 } = frame;
        const isZoom = zoom !== (framing.frame.zoom ?? 1);
        const command = isZoom ? zoomCommand(framing, window, zoom) : framing.commandFor(frame);
        editor.dispatchCoalesced(command, `${framing.keyBase}:keys`);
        return true;
      }}
    />
  );
}

function TwoFrames({ scene }: { scene: StageScene }) {
  const { parts, frame } = scene.plan;
  const dragSplit = (event: PointerEvent<HTMLElement>) => {
    const { id: clipId, design } = editor.get().clip!;
    const { dualFrame } = design;
    if (!dualFrame) return;
    const { top, height } = event.currentTarget.offsetParent!.getBoundingClientRect();
    const step = beginDragStep(`dual:split:${clipId}`);
    startDrag(event, event.currentTarget, {
      onMove({ clientY }) {
        const split = roundTo(clamp((clientY - top) / height, MIN_DUAL_SPLIT, MAX_DUAL_SPLIT), 2);
        step.send({ type: 'set-design', clipId, design: { dualFrame: { ...dualFrame, split } } });
      },
      onEnd: step.end,
    });
  };
  return (
    <>
      {(['top', 'bottom'] as const).map((cell, index) => (
        <FramedVideo
          key={cell}
          scene={scene}
          part={parts[index]!}
          label={STAGE_TEXTS.cells[cell]}
          framingOf={(clip, cut) => dualEditorProps(clip, cut, cell, scene)}
        />
      ))}
      <span
        role="presentation"
        className={styles.split}
        style={{ top: `${(100 * parts[0]!.dest.h) / frame.height}%` }}
        title={STAGE_TEXTS.split}
        onPointerDown={dragSplit}
      />
    </>
  );
}
