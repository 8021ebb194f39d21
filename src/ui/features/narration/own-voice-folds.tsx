/*
 * Offers three folds: making and deleting the user's own voices, changing the clip's speech to
 * another voice, and dubbing it. The `making` state in `ownVoices` decides what the first fold
 * shows, and each finished recording moves it on through `sendRecording`: a consent leads to the
 * sample, a sample to the voice. Changing takes its voice from `newVoice`, dubbing its language
 * and voice from `manner`, so the two choices are independent.
 */
import { Mic, Square, Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { languageName } from '#editing/translation/ko-languages.ts';
import { shownCaptions, spokenIn } from '#editing/translation/translate-captions.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { duringWork } from '#ui/editor/project/activity.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { stopListening } from '#ui/features/sound/listening.ts';
import sound from '#ui/features/sound/sound.module.css';
import { Button } from '#ui/kit/controls/button.tsx';
import { Select } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Fold } from '#ui/kit/controls/panel.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { JobButton, JobOutcome } from './job-parts.tsx';
import { NARRATION_TEXTS, REVOICE_TEXTS, OWN_VOICE_TEXTS as TEXTS } from './ko-narration.ts';
import styles from './narration.module.css';
import { failure, manner, narrating, newVoice } from './narration-store.ts';
import {
  deleteOwnVoice,
  keepRecording,
  ownVoices,
  sendRecording,
  startConsent,
  stopMaking,
} from './own-voices.ts';
import { type Recorder, recordVoice } from './record-voice.ts';
import { changeVoice, dubClip } from './revoice.ts';
import { isOwnVoice } from './speak-line.ts';

/**
 * In seconds. `least` turns the stop button on and decides whether an abandoned recording is worth
 * keeping; `most` is handed to the recorder. A sample can't be stopped by hand at 12 seconds, but
 * can at 30.
 */
const RECORDING_SECONDS = { consent: { least: 1, most: 20 }, sample: { least: 30, most: 120 } };
/** The server's own voices for changing the clip's speech. */
const GIVEN_VOICES = [1, 2, 3, 4].map((number) => ({
  value: `e${number}`,
  label: REVOICE_TEXTS.given(number),
}));

export function OwnVoiceFold() {
  const { ids, making } = useStore(ownVoices, (state) => state);
  const [armed, setArmed] = useArmed('[data-own-voice]');
  // The fallback to "consent" only gives the destructuring something to read, as the limits aren't
  // shown while nothing is being made. The record button below has the step as its key, so the
  // sample starts with fresh state.
  const { least, most } = RECORDING_SECONDS[making?.step ?? 'consent'];
  return (
    <Fold title={TEXTS.title}>
      {ids.map((id, place) => (
        <div key={id} className={sound.chosen} data-own-voice>
          <strong>{TEXTS.name(place + 1)}</strong>
          <JobButton
            job={`own ${id}`}
            kind={armed === id ? 'danger' : 'quiet'}
            icon={<Trash2 size={14} />}
            aria-label={armed === id ? undefined : TEXTS.remove(TEXTS.name(place + 1))}
            onClick={() => (armed === id ? deleteOwnVoice(id) : setArmed(id))}
          >
            {armed === id && TEXTS.removeSure}
          </JobButton>
        </div>
      ))}
      {making ? (
        <>
          <p className={sound.note}>
            {making.step === 'consent' ? TEXTS.readAloud : TEXTS.talk(least, most)}
          </p>
          {making.step === 'consent' && <p className={styles.sentence}>{making.sentence}</p>}
          <RecordButton key={making.step} least={least} most={most} />
          {making.step === 'sample' && making.unsent && (
            <JobButton job="own" onClick={() => sendRecording(making.unsent!)}>
              {TEXTS.resend}
            </JobButton>
          )}
          <JobButton job="cancel" kind="quiet" onClick={stopMaking}>
            {TEXTS.cancel}
          </JobButton>
        </>
      ) : (
        <>
          <p className={sound.note}>{TEXTS.about}</p>
          <JobButton job="own" icon={<Mic size={15} />} onClick={startConsent}>
            {TEXTS.make}
          </JobButton>
        </>
      )}
      <JobOutcome place="own" />
    </Fold>
  );
}

/** Records a voice. When the button disappears, the recording ends and isn't sent, but can be sent later. */
function RecordButton({ least, most }: { least: number; most: number }) {
  const [seconds, setSeconds] = useState<number | null>(null);
  const [hasNoMicrophone, setNoMicrophone] = useState(false);
  // One mutable object for the button's whole life. `recordAndSend` runs across several awaits and
  // has to see the current values, which state captured at its start wouldn't give. `recorder` is
  // null when no microphone could be used.
  const live = useRef<{ isShown: boolean; recorder?: Recorder | null }>({ isShown: true }).current;
  useEffect(() => {
    // Set again because React may run the cleanup and then the effect once more on the same ref,
    // as Strict Mode does in development.
    live.isShown = true;
    return () => {
      live.isShown = false;
      live.recorder?.stop();
    };
  }, [live]);

  const record = () => duringWork('recording', recordAndSend);
  async function recordAndSend(): Promise<void> {
    // Playback has to stop before the microphone opens, or the recording could pick it up.
    playhead.pause();
    stopListening();
    // Shows the stop button before the recorder exists. With 0 seconds it is still off, because
    // `least` is at least 1.
    setSeconds(0);
    live.recorder = await recordVoice(most, setSeconds);
    setNoMicrophone(!live.recorder);
    // If the button disappeared while the recorder was being opened, the cleanup found nothing to
    // stop, so it is done here.
    if (!live.isShown) live.recorder?.stop();
    const recording = await live.recorder?.done;
    // Another job may have started meanwhile, so the recording waits.
    while (narrating.get().busy)
      await new Promise<void>((done) => {
        // Waits for a single change of the store and unsubscribes. The loop then looks at `busy`
        // again, since the change may have been a different one.
        const leave = narrating.subscribe(() => done(void leave()));
      });
    setSeconds(null);
    // Undefined means that there was no recorder. Null is passed on, because `sendRecording`
    // answers it with `nothingHeard`. Once the button is gone, a sample of 45 seconds is kept and
    // one of 12 is dropped; `keepRecording` ignores a consent.
    if (live.isShown && recording !== undefined) await sendRecording(recording);
    else if (recording && recording.seconds >= least) keepRecording(recording);
  }

  return (
    <>
      {seconds === null ? (
        <JobButton job="own" icon={<Mic size={15} />} onClick={record}>
          {TEXTS.record}
        </JobButton>
      ) : (
        <Button
          kind="danger"
          icon={<Square size={13} fill="currentColor" />}
          off={seconds < least && TEXTS.tooShort(least)}
          onClick={() => live.recorder?.stop()}
        >
          {TEXTS.stop(seconds)}
        </Button>
      )}
      {hasNoMicrophone && <OutcomeLine outcome={failure(TEXTS.noMicrophone)} />}
    </>
  );
}

export function ChangeFold() {
  const { ids, isRead } = useStore(ownVoices, (state) => state);
  const chosen = useStore(newVoice, (state) => state);
  const own = ids.map((value, place) => ({ value, label: TEXTS.name(place + 1) }));
  // Until the list has been read, a chosen voice that it lacks may still exist, so it stays
  // selectable. Afterwards it counts as gone.
  const isUnread = isOwnVoice(chosen.value) && !isRead && !ids.includes(chosen.value);
  const choices = [...(isUnread ? [chosen] : []), ...own, ...GIVEN_VOICES];
  // A chosen voice that is gone gives way to the first choice: the user's first own voice, or "e1"
  // without any. The given voices keep the list from being empty.
  const choice = choices.find(({ value }) => value === chosen.value) ?? choices[0]!;
  // Looks at the rates of single cuts, where a missing rate counts as 1. The speed of the whole
  // clip isn't checked here.
  const hasOwnSpeeds = cutSpans(useClip()).some(({ rate = 1 }) => rate !== 1);
  return (
    <Fold title={REVOICE_TEXTS.change}>
      <p className={sound.note}>{REVOICE_TEXTS.changeAbout}</p>
      <LookRow label={REVOICE_TEXTS.voice}>
        <Select
          label={REVOICE_TEXTS.voice}
          value={choice.value}
          choices={choices}
          onChange={(picked) => newVoice.set(choices.find(({ value }) => value === picked)!)}
        />
      </LookRow>
      <JobButton
        job="change"
        off={hasOwnSpeeds && REVOICE_TEXTS.ownSpeeds}
        onClick={() => {
          // Another voice may come first in the list by the next press.
          newVoice.set(choice);
          void changeVoice(choice.value);
        }}
      >
        {REVOICE_TEXTS.changeNow}
      </JobButton>
      <JobOutcome place="change" />
    </Fold>
  );
}

/** `option` is the server's name for the kind of voice; undefined when it can't be used for dubbing. */
export function DubFold({ option }: { option: string | undefined }) {
  const { lang, voice } = useStore(manner, (state) => state);
  const clip = useClip();
  const spoken = useEditor(({ project }) => spokenIn(clip, project.transcript));
  const hasCaptions = shownCaptions(clip).length > 0;
  // The first reason that applies is shown: the target language is already spoken, captions are
  // missing, or the voice doesn't fit. A missing `option` means an unsuitable voice if one is
  // chosen, otherwise that none is. Since it turns the button off, `dubClip` can rely on `option`.
  const off =
    (lang === spoken && REVOICE_TEXTS.dubLanguage(languageName(lang))) ||
    (!hasCaptions && NARRATION_TEXTS.noCaptions) ||
    (!option && (voice ? REVOICE_TEXTS.dubVoice : NARRATION_TEXTS.noVoice));
  return (
    <Fold title={REVOICE_TEXTS.dub}>
      <p className={sound.note}>{REVOICE_TEXTS.dubAbout}</p>
      <JobButton job="dub" off={off} onClick={() => dubClip(option!)}>
        {REVOICE_TEXTS.dubNow}
      </JobButton>
      <JobOutcome place="dub" />
    </Fold>
  );
}
