import type { CSSProperties } from 'react';
import { getCanvasBackgroundColor } from '#ass/ass-colour.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  ASPECTS,
  type Background,
  CANVAS_BACKGROUND_COLORS,
  type HexColor,
  MAX_BACKGROUND_DIM,
} from '#shared/project/project-types.ts';
import { ASPECT_NAMES } from '#ui/editor/controls/ko-editor.ts';
import { setDesign, useDesign, useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { FRAME_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import { useSourceFrames } from '#ui/editor/looks/source-frames.tsx';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { pickAsset } from '#ui/features/library/asset-actions.ts';
import { BusyButton } from '#ui/features/library/busy-button.tsx';
import { TransitionBounds } from '#ui/features/transitions/transition-bounds.tsx';
import { Swatches } from '#ui/kit/colours/colour.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { BackgroundTiles, useHasRoom } from './background-tiles.tsx';
import { Cameras } from './cameras.tsx';
import { FaceFollow, SourceBars } from './faces/face-sections.tsx';
import styles from './frame.module.css';
import { Framing } from './framing-section.tsx';
import { BACKGROUND_TEXTS, FRAMING_TEXTS } from './ko-frame.ts';
import { LayoutCards } from './layout-cards.tsx';
import { PersonBackground, SoundWave, VideoCardOptions } from './look-sections.tsx';
import { TwoFrames, VideoPlaceToggle } from './place-sections.tsx';
import { useShownCut } from './use-place.ts';

/** Seconds into a cut at which its picture is taken, because the first frames are often blurred. */
const INTO_CUT_SECONDS = 0.5;

/** Settings for the video's place in the frame. `lookOnly` hides those that belong to a single video or cut. */
export function VideoPlacePanel({ lookOnly = false }: { lookOnly?: boolean }) {
  const src = useEditor(({ project }) => project.source?.playbackUrl ?? '');
  const cut = useShownCut();
  const start = useEditor(({ clip }) => clip?.segments[0]?.sourceStart ?? 0);
  const { frames, taker } = useSourceFrames(src, [[start + INTO_CUT_SECONDS]]);
  const [picture] = frames.values();
  return (
    <>
      {taker}
      <PanelSection title={FRAME_TEXTS.layouts}>
        <LayoutCards picture={picture} cut={lookOnly ? undefined : cut} />
        <AspectChoices />
      </PanelSection>
      {cut && !lookOnly && <Framing cut={cut} picture={picture} />}
      <Backgrounds />
      {cut && <VideoCardOptions cut={cut} />}
      {lookOnly ? (
        <SoundWave />
      ) : (
        <>
          <VideoPlaceToggle />
          {cut && <TwoFrames cut={cut} />}
          <SoundWave />
          {cut && <Cameras cut={cut} />}
          <FaceFollow />
          {cut && <PersonBackground cut={cut} />}
          <SourceBars />
          <TransitionBounds />
        </>
      )}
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

const canvasFace = (color: string) => `#${getCanvasBackgroundColor(color).slice(2)}`;

const backgroundCommand = (background: Background | null): EditCommand => ({
  type: 'set-background',
  clipId: editor.get().clip!.id,
  background,
});

function BackgroundPicture() {
  const { background } = useDesign();
  const picture = background?.kind === 'image' ? background : null;
  return (
    <>
      <div className={styles.chips}>
        <BusyButton run={() => pickAsset('backgrounds', 'background')}>
          {picture ? BACKGROUND_TEXTS.change : BACKGROUND_TEXTS.pick}
        </BusyButton>
        {picture && (
          <Button kind="quiet" onClick={() => editor.dispatch(backgroundCommand(null))}>
            {BACKGROUND_TEXTS.remove}
          </Button>
        )}
      </div>
      {picture && (
        <LookSlider
          label={BACKGROUND_TEXTS.dim}
          value={picture.dim ?? 0}
          min={0}
          max={MAX_BACKGROUND_DIM}
          step={0.05}
          name="backgroundDim"
          commandFor={(dim) => backgroundCommand({ ...picture, dim })}
        >
          {FRAMING_TEXTS.percent(picture.dim ?? 0)}
        </LookSlider>
      )}
    </>
  );
}

function CanvasColor() {
  const { background } = useDesign();
  const steps = useEditSteps();
  const color = background?.kind === 'color' ? background.color : 'black';
  const pick = (next: string) => {
    const chosen = { kind: 'color', color: next as HexColor } satisfies Background;
    steps.send(backgroundCommand(next === 'black' ? null : chosen), 'canvas');
  };
  return (
    <div onPointerDownCapture={steps.begin} onPointerUpCapture={steps.begin}>
      <Swatches
        value={background?.kind === 'image' ? '' : color}
        colors={CANVAS_BACKGROUND_COLORS}
        faceOf={canvasFace}
        fallback={canvasFace(color)}
        onPick={pick}
      />
    </div>
  );
}

function Backgrounds() {
  const hasRoom = useHasRoom();
  return (
    <PanelSection title={BACKGROUND_TEXTS.title} aside={!hasRoom && BACKGROUND_TEXTS.needsRoom}>
      {hasRoom && <CanvasColor />}
      <BackgroundTiles />
      {hasRoom && <BackgroundPicture />}
    </PanelSection>
  );
}
