import { TriangleAlert } from 'lucide-react';
import { clamp } from '#shared/numbers.ts';
import { captionSwitchPatch } from '#shared/project/captions/caption-switch.ts';
import { CAPTION_BACKGROUNDS, CAPTION_LINE_MODES, type Color } from '#shared/project/project-types.ts';
import {
  backgroundPatch,
  CAPTION_PRESETS,
  captionBackgroundOf,
  captionPresetOf,
  captionPresetPatch,
  hasLitColor,
  litColorPatch,
} from '#ui/editor/looks/caption-presets.ts';
import { ColorButton } from '#ui/editor/looks/color-button.tsx';
import { designCommand, setDesign, useDesign, useEditSteps } from '#ui/editor/looks/edit-look.ts';
import {
  ALIGN_NAMES,
  BACKGROUND_NAMES,
  CAPTION_LOOK_TEXTS,
  COLOR_SAMPLE_NAMES,
  GUIDE_TEXTS,
  LINE_MODE_NAMES,
} from '#ui/editor/looks/ko-looks.ts';
import { useLiveSettings } from '#ui/editor/looks/live-settings.ts';
import { CAPTION_COLOR_SAMPLES, type CaptionColorSample } from '#ui/editor/looks/look-colours.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import { useClip } from '#ui/editor/project/editor-store.ts';
import { CAPTION_FILE_TEXTS } from '#ui/features/caption-file/ko-caption-file.ts';
import { WriteCaption } from '#ui/features/caption-file/write-caption.tsx';
import { FontPick } from '#ui/features/fonts/font-pick.tsx';
import { useFontShelf } from '#ui/features/fonts/font-shelf.ts';
import { captionFontPatch, captionFontText, fontValueOf } from '#ui/features/fonts/font-use.ts';
import { FONT_TEXTS } from '#ui/features/fonts/ko-fonts.ts';
import { MyStyles } from '#ui/features/my-styles/my-styles.tsx';
import { ColorPickButton } from '#ui/kit/colours/colour.tsx';
import { FieldRow, Segmented, Switch } from '#ui/kit/controls/fields.tsx';
import { Fold, PanelSection } from '#ui/kit/controls/panel.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import styles from './caption.module.css';
import { designHasFlaggedFont, qualityGuideOf } from './caption-guide.ts';
import { CaptionEdges, CaptionMarks, LineLength } from './caption-letters.tsx';
import { CaptionPresetGrid } from './caption-preset-grid.tsx';
import { EmphasisSection } from './emphasis-section.tsx';
import { MotionPick } from './motion-pick.tsx';
import { QualityGuideBar, QualityGuideLine } from './quality-guide.tsx';

export function CaptionPanel() {
  const design = useDesign();
  const isOn = design.captionStyle !== 'none';
  const hasLines = useClip().segments.some(({ captions }) => captions.length > 0);
  return (
    <>
      {isOn && !hasLines && (
        <StatusRow text={CAPTION_FILE_TEXTS.none}>
          <WriteCaption />
        </StatusRow>
      )}
      <PanelSection
        title={CAPTION_LOOK_TEXTS.looks}
        on={isOn}
        onToggle={(on) => setDesign(captionSwitchPatch(design, on))}
      >
        <CaptionPresetGrid
          presets={CAPTION_PRESETS}
          activeId={captionPresetOf(design)}
          onPick={(preset) => setDesign(captionPresetPatch(preset))}
        />
      </PanelSection>
      {isOn && (
        <>
          <MyStyles kind="caption" />
          <CaptionPlace />
          <CaptionColors />
          <EmphasisSection />
          <CaptionGuide />
          <CaptionDetails />
        </>
      )}
    </>
  );
}

function CaptionPlace() {
  const design = useDesign();
  const { captionScale = 1, captionOffsetY = 0, captionFontPreset, captionFontFamily } = design;
  const { min, max } = useLiveSettings().caption.offsets;
  const height = -clamp(captionOffsetY, min, max);
  const size = Math.round(captionScale * 100);
  const lacksHangul = useFontShelf().mine?.some(
    ({ family, hangul }) => family === captionFontFamily && hangul === false,
  );
  return (
    <PanelSection title={CAPTION_LOOK_TEXTS.place}>
      <LookSlider
        label={CAPTION_LOOK_TEXTS.size}
        value={size}
        min={75}
        max={250}
        step={5}
        name="caption-size"
        commandFor={(percent) => designCommand({ captionScale: percent / 100 })}
      >
        {size}%
      </LookSlider>
      <LookSlider
        label={CAPTION_LOOK_TEXTS.height}
        value={height}
        min={-max}
        max={-min}
        name="caption-height"
        commandFor={(next) => designCommand({ captionOffsetY: -next })}
      >
        {height}
      </LookSlider>
      <FontPick
        label={CAPTION_LOOK_TEXTS.font}
        value={fontValueOf(captionFontPreset, captionFontFamily)}
        onPick={(font) => setDesign(captionFontPatch(font))}
      />
      {lacksHangul && <NoHangulLine />}
      <CaptionMarks />
      {designHasFlaggedFont(design) && <Warning text={CAPTION_LOOK_TEXTS.hardFont} />}
    </PanelSection>
  );
}

function Warning({ text }: { text: string }) {
  return (
    <p className={styles.warning}>
      <TriangleAlert size={14} />
      {text}
    </p>
  );
}

function NoHangulLine() {
  return /[가-힣]/.test(captionFontText(useClip())) && <Warning text={FONT_TEXTS.noHangul} />;
}

const SAMPLES = Object.entries(CAPTION_COLOR_SAMPLES) as [CaptionColorSample, { color: Color }][];

function CaptionColors() {
  const design = useDesign();
  const { captionColor = 'white', captionAnimationColor = 'yellow', captionBoxColor = '#000000' } = design;
  const steps = useEditSteps();
  const hasBackground = useLiveSettings().caption.background;
  const background = captionBackgroundOf(design);
  const isBoxed = background === 'box' || background === 'card';
  const isOwn = !SAMPLES.some(([, { color }]) => color === captionColor);
  return (
    <PanelSection title={CAPTION_LOOK_TEXTS.colors}>
      <div className={styles.samples} onPointerDownCapture={steps.begin} onPointerUpCapture={steps.begin}>
        {SAMPLES.map(([id, { color }]) => (
          <button
            key={id}
            type="button"
            title={COLOR_SAMPLE_NAMES[id]}
            aria-label={COLOR_SAMPLE_NAMES[id]}
            aria-pressed={color === captionColor}
            onClick={() => setDesign({ captionColor: color })}
          >
            <img src={`./looks/colours/${id}.webp`} alt="" draggable={false} />
          </button>
        ))}
        <span className={styles.custom}>
          <ColorPickButton
            value={isOwn ? captionColor : null}
            onPick={(color) => steps.send(designCommand({ captionColor: color as Color }), 'caption-color')}
          />
        </span>
      </div>
      <LookRow label={CAPTION_LOOK_TEXTS.motion}>
        <MotionPick />
      </LookRow>
      {hasLitColor(design) && (
        <LookRow label={CAPTION_LOOK_TEXTS.lit}>
          <ColorButton
            label={CAPTION_LOOK_TEXTS.lit}
            value={captionAnimationColor as Color}
            name="caption-lit"
            commandFor={(color) => designCommand(litColorPatch(design, color))}
          />
        </LookRow>
      )}
      {hasBackground && (
        <LookRow label={CAPTION_LOOK_TEXTS.background}>
          <div className={styles.line}>
            <Segmented
              label={CAPTION_LOOK_TEXTS.background}
              value={background}
              choices={CAPTION_BACKGROUNDS.map((value) => ({ value, label: BACKGROUND_NAMES[value] }))}
              onChange={(value) => setDesign(backgroundPatch(design, value))}
            />
            {isBoxed && (
              <ColorButton
                label={CAPTION_LOOK_TEXTS.boxColor}
                value={captionBoxColor}
                name="caption-box"
                commandFor={(color) => designCommand({ captionBoxColor: color })}
              />
            )}
          </div>
        </LookRow>
      )}
      {hasBackground && background !== 'none' && <BackgroundStrength />}
    </PanelSection>
  );
}

/** How much of the picture the captions cover at each strength, in percent. */
const STRENGTHS = { light: 27, normal: 47, strong: 60 };

function BackgroundStrength() {
  const { backgroundStrength = 'normal' } = useDesign();
  const percent = typeof backgroundStrength === 'number' ? backgroundStrength : STRENGTHS[backgroundStrength];
  return (
    <LookSlider
      label={CAPTION_LOOK_TEXTS.strength}
      value={percent}
      min={10}
      max={100}
      name="caption-strength"
      commandFor={(strength) => designCommand({ backgroundStrength: strength })}
    >
      {percent}%
    </LookSlider>
  );
}

function CaptionGuide() {
  const guide = qualityGuideOf(useClip());
  return (
    guide && (
      <PanelSection title={GUIDE_TEXTS.name}>
        <QualityGuideLine guide={guide} />
        <QualityGuideBar guide={guide} />
      </PanelSection>
    )
  );
}

function CaptionDetails() {
  const {
    captionLineMode = 'auto',
    captionAlign,
    captionLetterSpacing = 0,
    captionLineSpacing = 0,
    fillCaptionGaps = false,
  } = useDesign();
  const align = captionAlign ?? 'center';
  const { lineSpacing } = useLiveSettings().caption;
  return (
    <Fold title={CAPTION_LOOK_TEXTS.fine}>
      <CaptionEdges />
      <LookRow label={CAPTION_LOOK_TEXTS.lines}>
        <Segmented
          label={CAPTION_LOOK_TEXTS.lines}
          value={captionLineMode}
          choices={CAPTION_LINE_MODES.map((value) => ({ value, label: LINE_MODE_NAMES[value] }))}
          onChange={(value) => setDesign({ captionLineMode: value })}
        />
      </LookRow>
      <LineLength />
      <LookRow label={CAPTION_LOOK_TEXTS.align}>
        <Segmented
          label={CAPTION_LOOK_TEXTS.align}
          value={align}
          choices={(['left', 'center', 'right'] as const).map((value) => ({
            value,
            label: ALIGN_NAMES[value],
          }))}
          onChange={(value) => setDesign({ captionAlign: value === 'center' ? null : value })}
        />
      </LookRow>
      <LookSlider
        label={CAPTION_LOOK_TEXTS.letters}
        value={captionLetterSpacing}
        min={-10}
        max={30}
        name="caption-letters"
        commandFor={(spacing) => designCommand({ captionLetterSpacing: spacing })}
      >
        {captionLetterSpacing}
      </LookSlider>
      {lineSpacing && (
        <LookSlider
          label={CAPTION_LOOK_TEXTS.rows}
          value={captionLineSpacing}
          min={-20}
          max={80}
          name="caption-rows"
          commandFor={(spacing) => designCommand({ captionLineSpacing: spacing })}
        >
          {captionLineSpacing}
        </LookSlider>
      )}
      <FieldRow label={CAPTION_LOOK_TEXTS.fillGaps}>
        <Switch
          label={CAPTION_LOOK_TEXTS.fillGaps}
          on={fillCaptionGaps}
          onToggle={(on) => setDesign({ fillCaptionGaps: on })}
        />
      </FieldRow>
    </Fold>
  );
}
