/*
 * Shows the music of the open clip with its settings, then suggestions, then the browser of all
 * tracks. The track list comes from the shared store, and the suggestions and the browser share
 * one picker, so a selection in either replaces the pending one in the other. Changes go to the
 * editor as commands, and the view redraws from the design that results. Asking the AI runs beside
 * this and keeps its own busy state and message.
 */
import { Shuffle, Sparkles, X } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { musicCommand, recommendMusicTracks, speechPace, spokenLines } from '#editing/music/music-choice.ts';
import type { MusicTrack } from '#media/music/types.ts';
import { playedLength } from '#shared/project/cuts/cut-times.ts';
import { type Bgm, MAX_BGM_VOLUME, MIN_BGM_VOLUME } from '#shared/project/project-types.ts';
import { designCommand, setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { copyOffered } from '#ui/features/copy/copy-offered.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { FieldRow, Switch } from '#ui/kit/controls/fields.tsx';
import { type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { musicForClips } from './auto-music.ts';
import { MUSIC_TEXTS, SOUND_TEXTS } from './ko-sound.ts';
import { previewMusicTrack } from './listening.ts';
import { MusicBrowser } from './music-browser.tsx';
import { askAiMusicPick, createMusicPicker, type MusicPicker } from './music-picker.ts';
import { musicGenres, musicTracks, unplayedMusic } from './music-store.ts';
import styles from './sound.module.css';
import { ListenButton, PercentSlider } from './sound-controls.tsx';
import { TrackRow } from './track-row.tsx';

export function MusicView() {
  const { bgm } = useDesign();
  const tracks = useStore(musicTracks, (all) => all);
  // The initializer runs once per mount, so downloads in progress survive a redraw. The callback
  // reads the clip when the track is ready, not when it was pressed, so the command is built from
  // the clip's current state. It needs an open clip at that moment.
  const [picker] = useState(() =>
    createMusicPicker((id) => editor.dispatch(musicCommand(editor.get().clip!, id))),
  );
  const error = useStore(picker.state, (state) => state.error);

  useEffect(() => {
    // The user may have added files to the folder by hand.
    const reload = () => void musicTracks.reload();
    // The first load happens on mount. Later ones follow when the window gets the focus back, for
    // instance after the user has been in the file manager.
    reload();
    musicGenres.ensure();
    window.addEventListener('focus', reload);
    return () => {
      window.removeEventListener('focus', reload);
      // A download that ends after the view has gone must not dispatch, because another clip may
      // be open by then and would receive the music.
      picker.drop();
    };
  }, [picker]);
  // The list is long, so an error inside the panel could be out of view.
  useEffect(() => void (error && editor.say(error, { tone: 'fail' })), [error]);

  return (
    <>
      <PanelSection title={SOUND_TEXTS.music}>
        {bgm ? (
          <ChosenMusic bgm={bgm} label={tracks.find(({ id }) => id === bgm.id)?.label} />
        ) : (
          <p className={styles.note}>{MUSIC_TEXTS.none}</p>
        )}
      </PanelSection>
      <Suggestions tracks={tracks} picker={picker} />
      <MusicBrowser tracks={tracks} currentId={bgm?.id} picker={picker} say={editor.say} />
    </>
  );
}

/**
 * While the track isn't in the list, the label is made from its id without the prefix: 'user:rain'
 * is shown as 'rain'.
 */
function ChosenMusic({ bgm, label = bgm.id.replace(/^user:/, '') }: { bgm: Bgm; label?: string }) {
  // The store holds trouble for one track at a time, so it counts here only if the ids match.
  // 'unheard' is shown as a plain note, the other reasons as failures.
  const trouble = useStore(unplayedMusic, ({ id, why }) => (id === bgm.id ? why : null));
  return (
    <>
      <div className={styles.chosen}>
        <ListenButton id={bgm.id} name={label} onToggle={() => previewMusicTrack(bgm.id)} />
        <strong>{label}</strong>
        <IconButton
          label={MUSIC_TEXTS.remove}
          icon={<X size={15} />}
          onClick={() => setDesign({ bgm: null })}
        />
      </div>
      {trouble === 'unheard' ? (
        <p className={styles.note}>{MUSIC_TEXTS.unheard}</p>
      ) : (
        <OutcomeLine outcome={trouble && { text: MUSIC_TEXTS[trouble], failed: true }} />
      )}
      <PercentSlider
        label={MUSIC_TEXTS.volume}
        name="music-volume"
        value={bgm.volume}
        range={[MIN_BGM_VOLUME, MAX_BGM_VOLUME, 0.01]}
        commandFor={(volume) => designCommand({ bgm: { ...bgm, volume } })}
      />
      {(['fade', 'ducking'] as const).map((name) => (
        <FieldRow key={name} label={MUSIC_TEXTS[name]}>
          <Switch
            label={MUSIC_TEXTS[name]}
            on={bgm[name]}
            onToggle={(on) => setDesign({ bgm: { ...bgm, [name]: on } })}
          />
        </FieldRow>
      ))}
    </>
  );
}

function Suggestions({ tracks, picker }: { tracks: readonly MusicTrack[]; picker: MusicPicker }) {
  const clip = useClip();
  const language = useEditor(({ project }) => project.transcript?.language);
  const hasOthers = useEditor(({ project }) => project.clips.length > 1);
  // Ranking is repeated only when the tracks, the clip or the language change. The pace comes from
  // the clip's spoken lines and the length from what is left after its cuts.
  const suggestions = useMemo(() => {
    const pace = speechPace(spokenLines(clip), language);
    return recommendMusicTracks(tracks, { clipId: clip.id, pace, clipSeconds: playedLength(clip) });
  }, [tracks, clip, language]);

  /** Each press suggests other tracks. */
  const presses = useRef(0);
  // Takes the project at the time of the press, and all clips change in one dispatch, so the
  // message can offer a single undo. The count in that message is the number of commands, not of
  // clips.
  const fillAll = () => {
    const { project } = editor.get();
    // The first press passes 0, the second 1, and so on. A ref is enough because the number is
    // never shown, and it starts again at 0 when the section is mounted anew.
    const commands = musicForClips(project, project.clips, presses.current++);
    if (editor.dispatchAll(commands)) editor.say(MUSIC_TEXTS.everyClipDone(commands.length), { undo: true });
  };
  // This return must stay below the hooks, which have to run in the same order on each render.
  // With no suggestions, the AI button and the button for all clips disappear too.
  if (suggestions.length === 0) return null;
  return (
    <PanelSection title={MUSIC_TEXTS.suggested}>
      <ul className={styles.rows} aria-label={MUSIC_TEXTS.suggested}>
        {suggestions.map(({ track, why }) => (
          <TrackRow
            key={track.id}
            track={track}
            why={why}
            isPicked={track.id === clip.design.bgm?.id}
            picker={picker}
          />
        ))}
      </ul>
      <AiPick />
      {hasOthers && (
        <Button icon={<Shuffle size={15} />} onClick={fillAll}>
          {MUSIC_TEXTS.everyClip}
        </Button>
      )}
    </PanelSection>
  );
}

/** Shown only when the server can write texts. */
function AiPick() {
  const isOffered = useStore(copyOffered, (is) => is);
  const [isBusy, setBusy] = useState(false);
  const [note, setNote] = useState<Outcome | null>(null);
  // The old message stays until the answer arrives. A null outcome then clears it, which is what a
  // placed track without a reason gives.
  const ask = async () => {
    setBusy(true);
    setNote(await askAiMusicPick());
    setBusy(false);
  };
  // The hooks above run even when the button is hidden, so the offer can appear or go while the
  // panel is open.
  if (!isOffered) return null;
  return (
    <>
      <Button icon={<Sparkles size={15} />} busy={isBusy} onClick={ask}>
        {MUSIC_TEXTS.ai}
      </Button>
      <OutcomeLine outcome={note} />
    </>
  );
}
