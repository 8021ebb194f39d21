import type { CSSProperties } from 'react';
import { getCanvasBackgroundColor } from '#ass/ass-colour.ts';
import { geometryFor, isPadLayout } from '#geometry/render-geometry.ts';
import {
  ASPECTS,
  type Background,
  CANVAS_BACKGROUND_COLORS,
  type Design,
  type HexColor,
  MAX_VIDEO_ZOOM,
  MIN_VIDEO_ZOOM,
} from '#shared/project/project-types.ts';
import { editor, useEditor } from '#ui/editor/editor-store.ts';
import { ASPECT_NAMES } from '#ui/editor/ko-editor.ts';
import { designCommand, setDesign, useDesign, useEditSteps } from '#ui/features/looks/edit-look.ts';
import { FRAME_TEXTS, LOOK_TEXTS } from '#ui/features/looks/ko-looks.ts';
import { LookSlider } from '#ui/features/looks/look-slider.tsx';
import { useSourceFrames } from '#ui/features/looks/source-frames.tsx';
import { TransitionBounds } from '#ui/features/transitions/transition-bounds.tsx';
import { Button } from '#ui/kit/button.tsx';
import { Swatches } from '#ui/kit/colour.tsx';
import { PanelSection } from '#ui/kit/panel.tsx';
import styles from './frame.module.css';
import { LayoutCards, sceneOf } from './layout-cards.tsx';

/** The first pictures of a cut are often blurred. */
const INTO_CUT_SECONDS = 0.5;

/** Where the video lies in the frame. */
export function FramePanel() {
  const src = useEditor(({ project }) => project.source?.playbackUrl ?? '');
  const start = useEditor(({ clip }) => clip?.segments[0]?.sourceStart ?? 0);
  const { frames, taker } = useSourceFrames(src, [[start + INTO_CUT_SECONDS]]);
  const [picture] = frames.values();
  const { layout } = useDesign();
  return (
    <>
      {taker}
      <PanelSection title={FRAME_TEXTS.layouts}>
        <LayoutCards picture={picture} />
        <AspectChoices />
      </PanelSection>
      <VideoPosition picture={picture} />
      {isPadLayout(layout) && <CanvasColor />}
      <TransitionBounds />
    </>
  );
}

function AspectChoices() {
  const { aspect = '9:16' } = useDesign();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a grid in every engine
    <div className={styles.aspects} role="group" aria-label={FRAME_TEXTS.aspect}>
      {ASPECTS.map((each) => {
        const { x, y } = geometryFor(each).playRes;
        return (
          <button
            key={each}
            type="button"
            title={ASPECT_NAMES[each]}
            aria-pressed={each === aspect}
            onClick={() => setDesign({ aspect: each })}
          >
            <span
              style={{ '--shape': x / y, '--side': x > y ? '20px' : `${(20 * x) / y}px` } as CSSProperties}
            />
            {each}
          </button>
        );
      })}
    </div>
  );
}

/** Which ways the video can be moved: where some of it lies outside what is seen. */
function roomToMove(design: Design, picture: HTMLCanvasElement | undefined) {
  const part = picture && sceneOf(design, picture, 1080)?.plan.parts[0];
  if (!part) return { across: false, down: false };
  return { across: part.source.w < picture.width - 2, down: part.source.h < picture.height - 2 };
}

function VideoPosition({ picture }: { picture: HTMLCanvasElement | undefined }) {
  const design = useDesign();
  const { videoZoom = 1, videoAlignX = 50, videoAlignY = 50 } = design;
  const room = roomToMove(design, picture);
  const isMoved = videoZoom !== 1 || videoAlignX !== 50 || videoAlignY !== 50;
  return (
    <PanelSection
      title={FRAME_TEXTS.place}
      aside={
        isMoved && (
          <Button
            kind="quiet"
            onClick={() => setDesign({ videoZoom: null, videoAlignX: null, videoAlignY: null })}
          >
            {LOOK_TEXTS.reset}
          </Button>
        )
      }
    >
      <LookSlider
        label={FRAME_TEXTS.zoom}
        value={videoZoom}
        min={MIN_VIDEO_ZOOM}
        max={MAX_VIDEO_ZOOM}
        step={0.05}
        name="videoZoom"
        commandFor={(zoom) => designCommand({ videoZoom: zoom })}
      >
        {FRAME_TEXTS.times(videoZoom)}
      </LookSlider>
      <LookSlider
        label={FRAME_TEXTS.across}
        value={videoAlignX}
        min={0}
        max={100}
        off={room.across ? null : FRAME_TEXTS.stuck}
        name="videoAlign"
        commandFor={(align) => designCommand({ videoAlignX: align })}
      >
        {videoAlignX - 50}
      </LookSlider>
      <LookSlider
        label={FRAME_TEXTS.down}
        value={videoAlignY}
        min={0}
        max={100}
        off={room.down ? null : FRAME_TEXTS.stuck}
        name="videoAlign"
        commandFor={(align) => designCommand({ videoAlignY: align })}
      >
        {videoAlignY - 50}
      </LookSlider>
    </PanelSection>
  );
}

const canvasFace = (color: string) => `#${getCanvasBackgroundColor(color).slice(2)}`;

function CanvasColor() {
  const { background } = useDesign();
  const steps = useEditSteps();
  const color = background?.kind === 'color' ? background.color : 'black';
  const pick = (next: string) => {
    const chosen = { kind: 'color', color: next as HexColor } satisfies Background;
    const clipId = editor.get().clip!.id;
    steps.send({ type: 'set-background', clipId, background: next === 'black' ? null : chosen }, 'canvas');
  };
  return (
    <PanelSection title={FRAME_TEXTS.background}>
      <div onPointerDownCapture={steps.begin} onPointerUpCapture={steps.begin}>
        <Swatches
          value={color}
          colors={CANVAS_BACKGROUND_COLORS}
          faceOf={canvasFace}
          fallback={canvasFace(color)}
          onPick={pick}
        />
      </div>
    </PanelSection>
  );
}
