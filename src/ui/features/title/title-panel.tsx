import { type CSSProperties, useState } from 'react';
import { clamp } from '#shared/numbers.ts';
import { shownTitle } from '#shared/project/looks/shown-title.ts';
import { type Color, TITLE_ALIGNS, type TitleBlock } from '#shared/project/project-types.ts';
import { ColorButton } from '#ui/editor/looks/color-button.tsx';
import { setTitle, titleCommand, useDesign, useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { FrameStill } from '#ui/editor/looks/frame-still.tsx';
import { ALIGN_NAMES, STILL_TEXTS, TITLE_SPOT_NAMES, TITLE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { useLiveSettings } from '#ui/editor/looks/live-settings.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import {
  isTitleShown,
  TITLE_SCALE,
  TITLE_SPOTS,
  type TitleSpot,
  titleSizeOf,
  titleSpotOf,
  titleSpotsIn,
} from '#ui/editor/looks/title-looks.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { FontPick } from '#ui/features/fonts/font-pick.tsx';
import { fontValueOf, titleFontPatch } from '#ui/features/fonts/font-use.ts';
import { MyStyles } from '#ui/features/my-styles/my-styles.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { Slot } from '#ui/places/placed.tsx';
import { AutoPlaceButton } from './auto-place-button.tsx';
import styles from './title.module.css';
import { TitleDetails } from './title-details.tsx';
import { TitleLines } from './title-lines.tsx';
import { TitleLookGrid } from './title-look-grid.tsx';
import { TitleSizeField } from './title-size-field.tsx';

const NO_TITLE: TitleBlock = { mode: 'fixed' };

/** Edits the title's lines and their look. `lookOnly` hides the help for writing a title. */
export function TitlePanel({ lookOnly = false }: { lookOnly?: boolean }) {
  const { title = NO_TITLE } = useDesign();
  const isOn = title.mode !== 'none';
  return (
    <>
      <PanelSection
        title={TITLE_TEXTS.text}
        on={isOn}
        onToggle={(on) => setTitle({ mode: on ? 'fixed' : 'none' })}
      >
        <TitleLines title={title} />
        {isOn && (
          <LookRow label={TITLE_TEXTS.when}>
            <Segmented
              label={TITLE_TEXTS.when}
              value={title.mode === 'intro' ? 'intro' : 'fixed'}
              choices={MOMENTS}
              onChange={(mode) => setTitle({ mode })}
            />
          </LookRow>
        )}
        {title.mode === 'intro' && (
          <FrameStill kind="cover" lacks={!isTitleShown(title) && STILL_TEXTS.noTitle}>
            <p>{TITLE_TEXTS.openingHint}</p>
          </FrameStill>
        )}
      </PanelSection>
      {!lookOnly && <Slot name="title-words" props={{}} />}
      {isOn && (
        <>
          <PanelSection title={TITLE_TEXTS.looks}>
            <TitleLookGrid title={title} />
          </PanelSection>
          <MyStyles kind="title" />
          <TitlePlace title={title} />
          <TitleDetails title={title} />
          {title.mode !== 'intro' && <TitleTags color={title.tagColor} lookOnly={lookOnly} />}
        </>
      )}
    </>
  );
}

function TitlePlace({ title }: { title: TitleBlock }) {
  const { captionFontPreset, layout } = useDesign();
  const autoTitle = useEditor(({ clip }) => clip?.autoTitle);
  const { positionPreset, offsetY = 0 } = shownTitle({ design: { title }, autoTitle })!;
  const { offsets, corner } = useLiveSettings().title;
  const { min, max } = offsets;
  const height = -clamp(offsetY, min, max);
  const steps = useEditSteps();
  const size = titleSizeOf(title);
  const [isWrongSize, setWrongSize] = useState(false);
  const spot = titleSpotOf(positionPreset, layout);
  const sizeCommand = (scale: number) =>
    titleCommand({ scale, size: null, line1Size: null, line2Size: null, line3Size: null });
  return (
    <PanelSection title={TITLE_TEXTS.place}>
      <FontPick
        label={TITLE_TEXTS.font}
        value={fontValueOf(title.fontPreset ?? captionFontPreset, title.fontFamily)}
        onPick={(font) => setTitle(titleFontPatch(font))}
      />
      <LookSlider
        label={TITLE_TEXTS.size}
        value={size}
        {...TITLE_SCALE}
        name="title-size"
        commandFor={sizeCommand}
      >
        <TitleSizeField
          value={size}
          onValue={(value) => steps.send(sizeCommand(value), 'title-size')}
          onWrong={setWrongSize}
        />
      </LookSlider>
      {isWrongSize && (
        <p className={styles.hint} role="status">
          {TITLE_TEXTS.sizeRange(TITLE_SCALE)}
        </p>
      )}
      <LookSlider
        label={TITLE_TEXTS.height}
        value={height}
        min={-max}
        max={-min}
        name="title-height"
        commandFor={(next) => titleCommand({ offsetY: -next || null })}
      >
        {height}
      </LookSlider>
      <LookRow label={TITLE_TEXTS.align}>
        <Segmented
          label={TITLE_TEXTS.align}
          value={corner ?? title.align ?? 'center'}
          choices={TITLE_ALIGNS.filter((value) => !corner || value !== 'center').map((value) => ({
            value,
            label: ALIGN_NAMES[value],
          }))}
          onChange={(align) => setTitle({ align, ...(corner && { positionPreset: TITLE_SPOTS.top }) })}
        />
      </LookRow>
      <LookRow label={TITLE_TEXTS.spot}>
        <div className={styles.spots}>
          {titleSpotsIn(layout).map((name) => (
            <button
              key={name}
              type="button"
              aria-pressed={name === spot}
              onClick={() => setTitle({ positionPreset: TITLE_SPOTS[name], offsetY: null })}
            >
              <span className={styles.spot} style={SPOT_DRAWINGS[name] as CSSProperties} />
              {TITLE_SPOT_NAMES[name]}
            </button>
          ))}
        </div>
      </LookRow>
      {title.mode !== 'intro' && <AutoPlaceButton title={title} />}
    </PanelSection>
  );
}

/** The captions' emphasised words, shown in a row below the title. */
function TitleTags({ color, lookOnly }: { color: Color | undefined; lookOnly: boolean }) {
  const { emphasis = [] } = useDesign();
  const hasWords = lookOnly || emphasis.some(({ applyTo }) => applyTo !== 'title');
  return (
    <PanelSection
      title={TITLE_TEXTS.tags}
      on={color !== undefined}
      onToggle={(on) => setTitle({ tagColor: on ? 'yellow' : null })}
      aside={
        color && (
          <ColorButton
            label={TITLE_TEXTS.tagColor}
            value={color}
            name="title-tags"
            commandFor={(tagColor) => titleCommand({ tagColor })}
          />
        )
      }
    >
      <p className={styles.hint}>{hasWords ? TITLE_TEXTS.tagsHint : TITLE_TEXTS.noTagWords}</p>
      {!hasWords && (
        <Button kind="quiet" onClick={() => editor.openTab('caption')}>
          {TITLE_TEXTS.toWords}
        </Button>
      )}
    </PanelSection>
  );
}

const MOMENTS = [
  { value: 'fixed', label: TITLE_TEXTS.always },
  { value: 'intro', label: TITLE_TEXTS.opening },
] as const;

const SPOT_DRAWINGS: Record<TitleSpot, Record<`--${string}`, string>> = {
  top: { '--title': '8px', '--caption': '50px' },
  middle: { '--title': '32px', '--caption': '50px' },
  bottom: { '--title': '46px', '--caption': '10px' },
};
