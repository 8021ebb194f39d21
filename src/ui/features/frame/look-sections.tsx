// Settings for what is drawn around and over the video: its card, the background behind a person, and the sound wave.
import { videoCardApplies } from '#layers/card/video-card.ts';
import { DEFAULT_PERSON_BLUR, personBlurFor } from '#layers/person-blur/person-look.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { PersonBlur, Segment } from '#shared/project/project-types.ts';
import { ColorButton } from '#ui/editor/looks/color-button.tsx';
import { designCommand, setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import { useChangesCut } from '#ui/editor/project/cut-scope.ts';
import { editor, useClip } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { choicesOf, FieldRow, Segmented, Switch } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import {
  FRAME_OPTIONS,
  frameOptionBlocked,
  hasFrameOption,
  toggleVideoCardOption,
  withTitleRoom,
} from './card-options.ts';
import { Hint, Scope } from './controls.tsx';
import styles from './frame.module.css';
import { CARD_TEXTS, frameConflictText, PERSON_TEXTS, WAVE_TEXTS } from './ko-frame.ts';

export function VideoCardOptions({ cut }: { cut: Segment }) {
  const { design, segments } = useClip();
  const { videoCard: card = {}, layout = 'blur-background', aspect = '9:16' } = design;
  const isShownIn = (each: Segment) => videoCardApplies(each.layout ?? layout, design);
  const hint = !isShownIn(cut) && <Hint>{CARD_TEXTS.filled}</Hint>;
  if (!segments.some(isShownIn)) return <PanelSection title={CARD_TEXTS.title}>{hint}</PanelSection>;
  return (
    <PanelSection title={CARD_TEXTS.title}>
      <div className={styles.cards}>
        {FRAME_OPTIONS.map((option) => {
          const off = frameOptionBlocked(card, option) && frameConflictText(option);
          return (
            <button
              key={option}
              type="button"
              title={off || undefined}
              aria-pressed={hasFrameOption(card, option)}
              aria-disabled={off ? true : undefined}
              onClick={() =>
                off ? editor.say(off) : setDesign({ videoCard: toggleVideoCardOption(card, option) })
              }
            >
              <span data-look={option} />
              {CARD_TEXTS[option]}
            </button>
          );
        })}
      </div>
      {card.border && (
        <LookRow label={CARD_TEXTS.borderColor}>
          <div className={styles.chips}>
            <Button
              pressed={card.border === 'auto'}
              onClick={() => setDesign({ videoCard: { ...card, border: 'auto' } })}
            >
              {CARD_TEXTS.auto}
            </Button>
            <ColorButton
              label={CARD_TEXTS.borderColor}
              value={card.border === 'auto' ? 'white' : card.border}
              name="cardBorder"
              commandFor={(border) => designCommand({ videoCard: { ...card, border } })}
            />
          </div>
        </LookRow>
      )}
      {/* An upright frame always has room for the title. */}
      {layout === 'square-title' && aspect !== '9:16' && (
        <FieldRow label={CARD_TEXTS.titleRoom}>
          <Switch
            label={CARD_TEXTS.titleRoom}
            on={card.titleRoom === true}
            onToggle={(on) => setDesign({ videoCard: withTitleRoom(card, on) })}
          />
        </FieldRow>
      )}
      {hint}
    </PanelSection>
  );
}

export function PersonBackground({ cut }: { cut: Segment }) {
  const clip = useClip();
  const { id: clipId, design, segments } = clip;
  const look = personBlurFor(design.personBlur, cut.personBlur);
  const isOwn = useChangesCut(clip, 'person', cut.personBlur !== undefined);
  const ofCut = (personBlur: PersonBlur | false | null): EditCommand => ({
    type: 'set-segment-person-blur',
    clipId,
    segmentId: cut.id,
    personBlur,
  });
  const commandFor = (personBlur: PersonBlur | null) =>
    isOwn ? ofCut(personBlur ?? false) : designCommand({ personBlur });
  return (
    <PanelSection title={PERSON_TEXTS.title}>
      {(isOwn || segments.length > 1) && (
        <Scope setting="person" isOwn={isOwn} onClip={() => editor.dispatch(ofCut(null))} />
      )}
      <Segmented
        label={PERSON_TEXTS.title}
        value={look?.mode ?? 'off'}
        choices={choicesOf(PERSON_TEXTS.looks)}
        onChange={(mode) =>
          editor.dispatch(commandFor(mode === 'off' ? null : { ...(look ?? DEFAULT_PERSON_BLUR), mode }))
        }
      />
      {look && (
        <LookSlider
          label={PERSON_TEXTS.amount}
          value={look.amount}
          min={0}
          max={100}
          name="personBlur"
          commandFor={(amount) => commandFor({ ...look, amount })}
        >
          {look.amount}
        </LookSlider>
      )}
    </PanelSection>
  );
}

export function SoundWave() {
  const { audioWave } = useDesign();
  return (
    <PanelSection
      title={WAVE_TEXTS.title}
      on={Boolean(audioWave)}
      onToggle={(on) => setDesign({ audioWave: on ? { style: 'bars', color: 'white' } : null })}
    >
      {audioWave && (
        <div className={styles.running}>
          <Segmented
            label={WAVE_TEXTS.shape}
            value={audioWave.style}
            choices={choicesOf(WAVE_TEXTS.styles)}
            onChange={(style) => setDesign({ audioWave: { ...audioWave, style } })}
          />
          <ColorButton
            label={WAVE_TEXTS.color}
            value={audioWave.color}
            name="audioWave"
            commandFor={(color) => designCommand({ audioWave: { ...audioWave, color } })}
          />
        </div>
      )}
    </PanelSection>
  );
}
