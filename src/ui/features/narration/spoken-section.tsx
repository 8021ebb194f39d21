import { RotateCw, Undo2 } from 'lucide-react';
import { Fragment } from 'react';
import { cutOffSeconds, linesIn } from '#editing/narration/lines.ts';
import type { Narration, NarrationLine } from '#shared/project/project-types.ts';
import { TTS_SPEEDS } from '#shared/speech.ts';
import { durationText, tenthsText } from '#shared/time-text.ts';
import { useOutputSeconds } from '#ui/editor/films/length-plan.ts';
import { designCommand } from '#ui/editor/looks/edit-look.ts';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import { useClip } from '#ui/editor/project/editor-store.ts';
import { toggleListening } from '#ui/features/sound/listening.ts';
import sound from '#ui/features/sound/sound.module.css';
import { ListenButton, PercentSlider } from '#ui/features/sound/sound-controls.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Select } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { JobButton, JobOutcome } from './job-parts.tsx';
import { SPEED_NAMES, NARRATION_TEXTS as TEXTS } from './ko-narration.ts';
import styles from './narration.module.css';
import { redoLine, retryFailedLine, speakAgain, takeVoiceBack } from './narration-actions.ts';
import { readNarration } from './narration-audio.ts';
import { earlierVoicesOf, failedOf, failure, manner, narrating } from './narration-store.ts';
import { removeNarration } from './remove-narration.ts';
import { isOwnVoice } from './speak-line.ts';

export const SPEED_CHOICES = TTS_SPEEDS.map((speed) => ({ value: `${speed}`, label: SPEED_NAMES[speed]! }));
/** A shorter overlap contains only the silence after the last word. */
const LEAST_CUT_OFF_SECONDS = 0.05;

/** Gives the clip the voice back that was replaced or removed last. */
function EarlierVoice() {
  const clip = useClip();
  const isBusy = useStore(narrating, ({ busy }) => busy !== null);
  return (
    <Button
      kind="quiet"
      icon={<Undo2 size={15} />}
      off={isBusy && TEXTS.busy}
      onClick={() => takeVoiceBack(clip)}
    >
      {TEXTS.earlierVoice}
    </Button>
  );
}

const useHasEarlier = () => {
  const clip = useClip();
  return useStore(narrating, (state) => earlierVoicesOf(clip, state).length > 0);
};

/** For a clip without a narration. */
export function RemovedVoice() {
  if (!useHasEarlier()) return null;
  return (
    <PanelSection title={TEXTS.title}>
      <EarlierVoice />
      <JobOutcome place="lines" />
    </PanelSection>
  );
}

export function SpokenSection({ narration }: { narration: Narration }) {
  const clip = useClip();
  const seconds = useOutputSeconds();
  const hasEarlier = useHasEarlier();
  const failed = useStore(narrating, (state) => failedOf(clip, state)) ?? [];
  const isGone = useStore(narrating, ({ gonePath }) => gonePath === narration.path);
  const lines = linesIn(narration, seconds);
  const cutOff = cutOffSeconds(narration, seconds);

  const failedAfter = (count: number) =>
    failed.map(
      ({ text, after }, index) =>
        Math.min(after, lines.length) === count && (
          // biome-ignore lint/suspicious/noArrayIndexKey: a sentence may come twice
          <li key={index} className={sound.row}>
            <span className={styles.unheard} />
            <div className={sound.track} title={text}>
              <strong>{text}</strong>
              <span className={styles.unread}>{TEXTS.unread}</span>
            </div>
            <JobButton job={`failed ${index}`} onClick={() => retryFailedLine(index)}>
              {TEXTS.retry}
            </JobButton>
          </li>
        ),
    );

  return (
    <PanelSection title={TEXTS.title}>
      {isGone && <OutcomeLine outcome={failure(TEXTS.gone)} />}
      {isGone && lines.length > 0 && (
        <JobButton job="again" onClick={speakAgain}>
          {TEXTS.speakAgain}
        </JobButton>
      )}
      <ul className={sound.rows}>
        {lines.length === 0 ? (
          <li className={sound.chosen}>
            <Listen name={TEXTS.whole} path={narration.path} />
            <strong>{TEXTS.whole}</strong>
          </li>
        ) : (
          failedAfter(0)
        )}
        {lines.map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a sentence may come twice
          <Fragment key={index}>
            <LineRow line={line} index={index} from={narration.from} />
            {failedAfter(index + 1)}
          </Fragment>
        ))}
      </ul>
      {!isGone && cutOff >= LEAST_CUT_OFF_SECONDS && (
        <p className={styles.warning}>{TEXTS.cutOff(durationText(cutOff))}</p>
      )}
      <JobOutcome place="lines" />
      <LookSlider
        label={TEXTS.start}
        name="narration-start"
        value={narration.from}
        min={0}
        max={Math.max(narration.from, Math.floor(seconds))}
        step={0.1}
        commandFor={(from) => designCommand({ narration: { ...narration, from } })}
      >
        <span className="figures">{tenthsText(narration.from)}</span>
      </LookSlider>
      <PercentSlider
        label={TEXTS.volume}
        name="narration-volume"
        value={narration.volume}
        range={[0, 1, 0.05]}
        commandFor={(volume) => designCommand({ narration: { ...narration, volume } })}
      />
      {hasEarlier && <EarlierVoice />}
      <Button kind="quiet" onClick={removeNarration}>
        {TEXTS.remove}
      </Button>
    </PanelSection>
  );
}

function Listen({ name, path }: { name: string; path: string }) {
  const id = `${name} ${path}`;
  const gonePath = useClip().design.narration?.path;
  const read = async () => (await readNarration(path)) ?? void narrating.set({ gonePath });
  return <ListenButton id={id} name={name} onToggle={() => toggleListening(id, read)} />;
}

function LineRow({ line, index, from }: { line: NarrationLine; index: number; from: number }) {
  const { text, path, at, seconds, speed = 1, voice = '' } = line;
  const isBusy = useStore(narrating, ({ busy }) => busy !== null);
  const hasVoice = useStore(manner, (state) => state.voice !== '');
  return (
    <li className={styles.line}>
      <Listen name={TEXTS.line(index + 1)} path={path} />
      <p title={text}>{text}</p>
      <small className="figures">
        {tenthsText(from + at)} ~ {tenthsText(from + at + seconds)}
      </small>
      <Select
        label={TEXTS.lineSpeed(index + 1)}
        value={`${speed}`}
        choices={SPEED_CHOICES}
        disabled={isBusy || isOwnVoice(voice)}
        onChange={(picked) => redoLine(index, Number(picked), 'speed')}
      />
      <JobButton
        job={`line ${index}`}
        kind="quiet"
        icon={<RotateCw size={14} />}
        aria-label={TEXTS.redo(index + 1)}
        title={TEXTS.redo(index + 1)}
        off={!hasVoice && TEXTS.noVoice}
        onClick={() => redoLine(index, speed, 'again')}
      />
    </li>
  );
}
