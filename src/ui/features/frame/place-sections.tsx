// Settings for the video's place beyond the layout: a free position, two frames, or another camera.
import { geometryFor } from '#geometry/render-geometry.ts';
import { layoutBox, placeRest } from '#geometry/video-place.ts';
import { roundTo } from '#shared/numbers.ts';
import {
  type Design,
  type DualFrame,
  MAX_DUAL_SPLIT,
  MAX_PLACE_SIZE,
  MAX_VIDEO_ZOOM,
  MIN_DUAL_SPLIT,
  MIN_PLACE_SIZE,
  MIN_VIDEO_ZOOM,
  type Segment,
  type VideoPlace,
} from '#shared/project/project-types.ts';
import { designCommand, setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { type DualCell, dualEditorProps } from '#ui/features/stage/video/framing-editor.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { choicesOf, Segmented } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { Hint } from './controls.tsx';
import styles from './frame.module.css';
import { DUAL_TEXTS, FRAMING_TEXTS, REST_TEXTS } from './ko-frame.ts';

/** Begins slightly smaller than in the layout, so that the user sees that the video can be moved. */
const FIRST_SIZE = 0.8;

function startingPlace({ layout, aspect }: Design): VideoPlace {
  const size = geometryFor(aspect).renderSize;
  const { y, h } = layoutBox(layout, size);
  return { x: 0.5, y: roundTo((y + h / 2) / size.height, 3), size: FIRST_SIZE };
}

export function VideoPlaceToggle() {
  const design = useDesign();
  const hasVideo = useEditor(({ project }) => Boolean(project.source));
  const { videoPlace } = design;
  const rest = placeRest(design);
  return (
    <PanelSection
      title={FRAMING_TEXTS.free}
      on={Boolean(videoPlace)}
      disabled={!videoPlace && !hasVideo}
      onToggle={(on) => setDesign({ videoPlace: on ? startingPlace(design) : null })}
      aside={
        !rest && (
          <Button kind="quiet" onClick={() => setDesign({ videoPlace: null })}>
            {FRAMING_TEXTS.back}
          </Button>
        )
      }
    >
      {videoPlace && (
        <>
          {!rest && (
            <LookSlider
              label={FRAMING_TEXTS.size}
              value={videoPlace.size}
              min={MIN_PLACE_SIZE}
              max={MAX_PLACE_SIZE}
              step={0.01}
              name="video-place-size"
              commandFor={(size) => designCommand({ videoPlace: { ...videoPlace, size } })}
            >
              {FRAMING_TEXTS.percent(videoPlace.size)}
            </LookSlider>
          )}
          <Hint>{rest ? REST_TEXTS[rest] : FRAMING_TEXTS.hint}</Hint>
        </>
      )}
    </PanelSection>
  );
}

/** The left part of the source above its right part. */
const SIDE_BY_SIDE: DualFrame = {
  split: 0.5,
  top: { zoom: 1.25, alignX: 0, alignY: 50 },
  bottom: { zoom: 1.25, alignX: 100, alignY: 50 },
};

export function TwoFrames({ cut }: { cut: Segment }) {
  const { dualFrame } = useDesign();
  const setFocus = (focus: DualCell | 'both') =>
    editor.dispatch({
      type: 'set-segment-focus',
      clipId: editor.get().clip!.id,
      segmentId: cut.id,
      focus: focus === 'both' ? null : focus,
    });
  return (
    <PanelSection
      title={DUAL_TEXTS.title}
      on={Boolean(dualFrame)}
      onToggle={(on) => setDesign({ dualFrame: on ? SIDE_BY_SIDE : null, autoLayout: null })}
    >
      {dualFrame && (
        <div className={styles.dual}>
          <LookSlider
            label={DUAL_TEXTS.split}
            value={dualFrame.split}
            min={MIN_DUAL_SPLIT}
            max={MAX_DUAL_SPLIT}
            step={0.01}
            name="dual:split"
            commandFor={(split) => designCommand({ dualFrame: { ...dualFrame, split } })}
          >
            {FRAMING_TEXTS.percent(dualFrame.split)}
          </LookSlider>
          <CellSliders cut={cut} cell="top" />
          <CellSliders cut={cut} cell="bottom" />
          <LookRow label={DUAL_TEXTS.focus}>
            <Segmented
              label={DUAL_TEXTS.focus}
              value={cut.focus ?? 'both'}
              choices={choicesOf(DUAL_TEXTS.focuses)}
              onChange={setFocus}
            />
          </LookRow>
        </div>
      )}
    </PanelSection>
  );
}

function CellSliders({ cut, cell }: { cut: Segment; cell: DualCell }) {
  const clip = useClip();
  const framing = dualEditorProps(clip, cut, cell, { mirrored: cut.mirror ?? clip.design.mirror ?? false });
  if (!framing) return null;
  const { zoom = 1, alignX = 50, alignY = 50 } = framing.frame;
  const word = DUAL_TEXTS.cells[cell];
  const align = { min: 0, max: 100, step: 1 };
  const sliders = {
    zoom: {
      label: DUAL_TEXTS.zoom(word, zoom),
      value: zoom,
      min: MIN_VIDEO_ZOOM,
      max: MAX_VIDEO_ZOOM,
      step: 0.05,
    },
    alignX: { label: DUAL_TEXTS.across(word), value: alignX, ...align },
    alignY: { label: DUAL_TEXTS.down(word), value: alignY, ...align },
  };
  return Object.entries(sliders).map(([field, slider]) => (
    <LookSlider
      key={field}
      {...slider}
      name={`dual:${cell}:${field}`}
      commandFor={(value) => framing.commandFor({ ...framing.frame, [field]: value })}
    >
      {field !== 'zoom' && slider.value - 50}
    </LookSlider>
  ));
}
