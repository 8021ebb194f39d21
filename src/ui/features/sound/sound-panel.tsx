/*
 * Puts the sound tab together: a switch between four kinds and below it the view for the chosen
 * one. The kind lives in `soundView` rather than here, so lanes and the command palette can change
 * it from outside. The source kind stacks three sections, for volume, voice and the source's own
 * music, which all edit the same design.
 */
import { designCommand, setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { Slot } from '#ui/places/placed.tsx';
import { EffectsView } from './effects-view.tsx';
import { SOUND_TEXTS, soundSwitchesLabel, VOICE_TEXTS } from './ko-sound.ts';
import { stopListening, useListeningEnds } from './listening.ts';
import { MusicView } from './music-view.tsx';
import { SourceMusic } from './plate-views.tsx';
import styles from './sound.module.css';
import { PercentSlider } from './sound-controls.tsx';
import { soundView } from './sound-view.ts';

/**
 * Adds the slot's name to the shared `Slots` type, so that the `Slot` below accepts it. It exists
 * only for the type checker.
 */
declare module '#ui/places/feature.ts' {
  interface Slots {
    'sound-narration': object;
  }
}

const KINDS = (['music', 'effects', 'narration', 'source'] as const).map((value) => ({
  value,
  label: SOUND_TEXTS[value],
}));

export function SoundPanel() {
  const kind = useStore(soundView, (view) => view.kind);
  // Used as the key of the music view: opening another clip mounts that view anew, which drops a
  // pending selection and starts with a fresh picker.
  const clipId = useEditor(({ clip }) => clip?.id);
  useListeningEnds();
  const show = (next: typeof kind) => {
    // The view that holds the stop button is about to go, so its preview must not play on.
    stopListening();
    soundView.set({ kind: next });
  };
  return (
    <>
      <div className={styles.kinds}>
        <Segmented label={SOUND_TEXTS.kinds} value={kind} choices={KINDS} onChange={show} />
      </div>
      {kind === 'music' && <MusicView key={clipId} />}
      {kind === 'effects' && <EffectsView />}
      {kind === 'narration' && <Slot name="sound-narration" props={{}} />}
      {kind === 'source' && <SourceSection />}
      {kind === 'source' && <VoiceSection />}
      {kind === 'source' && <SourceMusic />}
    </>
  );
}

function SourceSection() {
  const design = useDesign();
  // A volume that was never set reads as 1, and moving the slider back to 1 sends null instead of
  // a number. The range goes up to 2, so 1.2 shows as 120% together with the note.
  const { sourceVolume = 1 } = design;
  return (
    <PanelSection title={SOUND_TEXTS.source} aside={soundSwitchesLabel(design)}>
      <PercentSlider
        label={SOUND_TEXTS.sourceVolume}
        name="source-volume"
        value={sourceVolume}
        range={[0, 2, 0.05]}
        commandFor={(volume) => designCommand({ sourceVolume: volume === 1 ? null : volume })}
      />
      {sourceVolume > 1 && <p className={styles.note}>{SOUND_TEXTS.overFull}</p>}
    </PanelSection>
  );
}

function VoiceSection() {
  // A design without a setting shows 'standard'. Unlike the volume, choosing the default here
  // sends its value.
  const { voiceEnhance = 'standard' } = useDesign();
  return (
    <PanelSection title={VOICE_TEXTS.title}>
      <Segmented
        label={VOICE_TEXTS.title}
        value={voiceEnhance}
        choices={VOICE_TEXTS.choices}
        onChange={(value) => setDesign({ voiceEnhance: value })}
      />
      <p className={styles.note}>{VOICE_TEXTS.hint}</p>
    </PanelSection>
  );
}
