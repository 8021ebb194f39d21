/*
 * Lets the user choose how much of the source's own music a clip keeps, and shows the state of the
 * separated voice that this needs. Both components read the running separation and its last
 * failure through one hook. The panel section changes the design through `voicePlates`, while the
 * row below the stage looks up the plate's file and publishes its URL in `playedPlate`.
 */
import { useEffect, useState } from 'react';
import { useDesign } from '#ui/editor/looks/edit-look.ts';
import { playedPlate } from '#ui/editor/playing/played-plate.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { PLATE_TEXTS } from './ko-sound.ts';
import styles from './sound.module.css';
import { levelOf, MUSIC_DESIGNS, type MusicChoice, musicChoiceOf, voicePlates } from './voice-plate.ts';

const CHOICES = (['whole', 'half', 'none'] as const).map((value) => ({
  value,
  label: PLATE_TEXTS.choices[value],
}));

/**
 * A failure is shown only for the clip and the choice that it belongs to, so it vanishes when
 * either changes. `percent` stays null while nothing runs, and callers compare with null because 0
 * is a valid percentage. A ratio of 0.42 is passed on as 42.
 */
function usePlate() {
  const choice = musicChoiceOf(useDesign());
  const clipId = useEditor(({ clip }) => clip?.id);
  const { running, line, revision } = useStore(voicePlates, (state) => state);
  const trouble = line && line.clipId === clipId && line.choice === choice ? line.text : null;
  return { choice, percent: running && runningPercent(100 * running.ratio), trouble, revision };
}

export function SourceMusic() {
  const { choice, percent, trouble } = usePlate();
  // The clip is read at the press, so the handler needs an open clip but can't act on one from an
  // earlier render.
  const choose = (next: MusicChoice) =>
    voicePlates.setDesignWithVoicePlate(editor.get().clip!, MUSIC_DESIGNS[next]);
  return (
    <PanelSection title={PLATE_TEXTS.title} aside={percent !== null && PLATE_TEXTS.progress(percent)}>
      <Segmented label={PLATE_TEXTS.title} value={choice} choices={CHOICES} onChange={choose} />
      {percent !== null && <ProgressBar percent={percent} label={PLATE_TEXTS.running} />}
      {trouble ? (
        <OutcomeLine outcome={{ text: trouble, failed: true }} />
      ) : (
        <p className={styles.note}>{PLATE_TEXTS.hint}</p>
      )}
    </PanelSection>
  );
}

/**
 * Shown below the stage when the open clip should play without its music: plays the separated voice, or offers to make
 * it.
 */
export function PlateRow() {
  const { choice, percent, trouble, revision } = usePlate();
  const projectId = useEditor(({ project }) => project.id);
  const videoPath = useEditor(({ project }) => project.source?.path ?? '');
  // False until the first answer, so the row doesn't flash up for a plate that exists.
  const [isMissing, setMissing] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a plate that was made is looked for again
  useEffect(() => {
    // Answers can arrive out of order. Once a dependency changes or the row goes, the older
    // request may no longer set anything.
    let isCurrent = true;
    void qxDesktop!.shorts.voice.status({ projectId, videoPath, level: levelOf(choice) }).then((answer) => {
      if (!isCurrent) return;
      playedPlate.set({ url: answer.ok && answer.ready ? answer.url : null });
      // A failed status request hides the row: it counts as missing only when the answer says so.
      setMissing(answer.ok && !answer.ready);
    });
    return () => {
      isCurrent = false;
    };
  }, [projectId, videoPath, choice, revision]);
  // Kept apart from the effect above so that the URL is cleared when the row goes, not at each
  // change of clip or choice.
  useEffect(() => () => playedPlate.set({ url: null }), []);

  if (!isMissing) return null;
  if (percent !== null)
    return (
      <StatusRow text={PLATE_TEXTS.progress(percent)} progress={{ percent, label: PLATE_TEXTS.running }} />
    );
  return (
    <StatusRow text={trouble ?? PLATE_TEXTS.missing}>
      <Button kind="quiet" onClick={() => voicePlates.separateVoiceForClip(editor.get().clip!)}>
        {PLATE_TEXTS.make}
      </Button>
    </StatusRow>
  );
}
