/*
 * The rows of the settings screen that read or change something through the desktop bridge, apart
 * from automatic scene picks, which have their own helpers. Rows that load data draw nothing until
 * it arrives, and also stay hidden where their setting doesn't apply. After a change, a row takes
 * the state from the core's answer or reads it again. The cleaning of source copies is the longest
 * path: it lists the copies, sends the unused ones to the trash in batches and sums the answers
 * into one message.
 */
import { useEffect, useState } from 'react';
import { MAX_SOURCE_NAMES } from '#shared/limits.ts';
import { isAutoRecommendOn, setAutoRecommend } from '#ui/editor/controls/auto-recommend.ts';
import { videosToUndo } from '#ui/editor/project/kept-histories.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Switch } from '#ui/kit/controls/fields.tsx';
import { type Outcome, OutcomeLine, SettingRow, useAnswer } from '#ui/kit/controls/form.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import styles from './account.module.css';
import { sourceTrashLine } from './account-lines.ts';
import {
  ACCOUNT,
  AUTO_RECOMMEND,
  FONT_STEP,
  PLATES,
  SOURCES,
  SPEECH_MODEL,
  TELEMETRY,
} from './ko-account.ts';

/**
 * The order in which the choices stand on screen. Each value is also a key of `FONT_STEP.steps`.
 */
const STEPS = ['normal', 'large', 'xlarge'] as const;

/**
 * These readers look up the bridge at each call. They stand outside the components, so `useAnswer`
 * gets the same function on each render.
 */
const shorts = () => qxDesktop!.shorts;
const readFontStep = () => shorts().fontStep.get();
const readTelemetry = () => qxDesktop!.telemetry.getSetting();
const readSources = () => shorts().sources.summary();
const readPlace = () => shorts().sources.location();
const readSpeech = () => qxDesktop!.transcribe.getState();
const readLicenses = () => shorts().getLicenses();
/**
 * As a catch handler it turns a failed call into undefined, which the `?.ok` checks below treat as
 * a failure.
 */
const ignore = () => {};

export function FontStepRow() {
  const [state, setState] = useAnswer(readFontStep);
  // The available zoom steps depend on the display that the window is on.
  useEffect(() => {
    // If reading fails, the last known steps stay in place.
    const read = () => readFontStep().then(setState, ignore);
    window.addEventListener('resize', read);
    // `read` must be the very function that was added, or the listener would outlive the row.
    return () => window.removeEventListener('resize', read);
  }, [setState]);
  if (!state) return null;
  const why = FONT_STEP.allowed(state.allowed.map((step) => FONT_STEP.steps[step]));
  const choices = STEPS.map((value) => {
    // Steps that don't fit this display stay visible but disabled, with a title that names the
    // ones allowed.
    const disabled = !state.allowed.includes(value);
    return { value, label: FONT_STEP.steps[value], disabled, title: disabled ? why : undefined };
  });
  return (
    <SettingRow name={FONT_STEP.name}>
      <Segmented
        label={FONT_STEP.name}
        value={state.step}
        choices={choices}
        onChange={async (step) => {
          const next = await pressed(shorts().fontStep.set({ step }), 'keep');
          // Without an answer the state isn't touched, so the control still shows the step that is
          // in force.
          if (next) setState(next);
        }}
      />
    </SettingRow>
  );
}

export function AutoRecommendRow() {
  // Passed as a function, so React reads the stored setting only for the first render.
  const [on, setOn] = useState(isAutoRecommendOn);
  const toggle = (next: boolean) => {
    setOn(next);
    setAutoRecommend(next);
  };
  return (
    <SettingRow name={AUTO_RECOMMEND.name} note={AUTO_RECOMMEND.note}>
      <Switch label={AUTO_RECOMMEND.name} on={on} onToggle={toggle} />
    </SettingRow>
  );
}

export function TelemetryRow() {
  const [status, setStatus] = useAnswer(readTelemetry);
  const [step, setStep] = useState<'busy' | 'failed' | null>(null);
  // Hidden while loading, and where the core says that the setting isn't available.
  if (!status?.available) return null;
  const toggle = async (on: boolean) => {
    setStep('busy');
    // The switch shows "on" while the core stores "off", hence the negation here and in
    // `on={!status.off}`.
    const answer = await qxDesktop!.telemetry.setOff(!on).catch(() => null);
    // Takes the value from the answer even when saving failed, so the switch shows what the core
    // reports and not what was pressed. Without an answer it stays as it was.
    if (answer) setStatus({ ...status, off: answer.off });
    setStep(answer?.ok ? null : 'failed');
  };
  // The setting can be on while nothing is sent, as a change takes effect at the next start; the
  // longer note says so.
  const note = !status.off && !status.sending ? TELEMETRY.notSending : TELEMETRY.note;
  return (
    <SettingRow
      name={TELEMETRY.name}
      note={step === 'failed' ? <OutcomeLine outcome={{ text: TELEMETRY.failed, failed: true }} /> : note}
    >
      <Switch label={TELEMETRY.name} on={!status.off} disabled={step === 'busy'} onToggle={toggle} />
    </SettingRow>
  );
}

/** Moves source copies that no project uses to the system's trash. */
async function cleanUnused(): Promise<Outcome | null> {
  const list = await shorts().sources.list({});
  if (!list.ok) return sourceTrashLine(list);
  // Picks only copies without a user; the rest never reach the clean call.
  const files = list.items.filter(({ users }) => users === 0).map(({ file }) => file);
  const { unsure, reason } = list;
  // Collects the batches in the shape of a single answer, so `sourceTrashLine` can word the whole
  // run. It starts with the doubt found while listing: an unsure list skips the loop, and nothing
  // is removed.
  const all = {
    ok: true as const,
    removed: [] as string[],
    kept: [] as string[],
    freedBytes: 0,
    unsure,
    reason,
  };
  // The core takes a limited number of names in one call. With a limit of 100, 250 files would go
  // as 100, 100 and 50. An unsure batch is the last one sent.
  for (let from = 0; from < files.length && !all.unsure; from += MAX_SOURCE_NAMES) {
    const some = await shorts().sources.clean({
      files: files.slice(from, from + MAX_SOURCE_NAMES),
      held: videosToUndo(),
    });
    if (!some.ok) return sourceTrashLine(some);
    all.removed.push(...some.removed);
    all.kept.push(...some.kept);
    // The bytes add up, while the doubt and its reason come from the latest batch, which is what
    // the loop condition reads.
    Object.assign(all, {
      freedBytes: all.freedBytes + some.freedBytes,
      unsure: some.unsure,
      reason: some.reason,
    });
  }
  return sourceTrashLine(all);
}

export function SourcesRow() {
  const [summary, setSummary] = useAnswer(readSources);
  // Loaded separately from the summary: if the folder's place can't be read, only its button is
  // missing.
  const [place] = useAnswer(readPlace);
  const [isBusy, setBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  if (!summary?.ok) return null;
  const open = async () => {
    const answer = await shorts().sources.openFolder().catch(ignore);
    setOutcome(answer?.ok ? null : { text: SOURCES.notOpened, failed: true });
  };
  const clean = async () => {
    setBusy(true);
    // A thrown error becomes a refusal without a reason, which reads as "try again later".
    const line = await cleanUnused().catch(() => sourceTrashLine({ ok: false }));
    // Reads the count again before the message appears, so the two agree. If that fails, the old
    // count stays and the message still comes.
    await readSources().then(setSummary, ignore);
    // Null from the cleaning means that no copy was removed or kept.
    setOutcome(line ?? { text: SOURCES.nothing });
    setBusy(false);
  };
  return (
    <SettingRow
      name={SOURCES.name}
      note={
        <>
          {SOURCES.size(summary.count, sizeText(summary.totalBytes))}
          <OutcomeLine outcome={outcome} />
        </>
      }
    >
      {place?.ok && (
        <Button title={place.path} onClick={open}>
          {place.folderLabel}
        </Button>
      )}
      <Button off={summary.count === 0 && SOURCES.nothing} busy={isBusy} onClick={clean}>
        {SOURCES.clean}
      </Button>
    </SettingRow>
  );
}

export function PlatesRow() {
  // One state for both: while busy there is no old outcome to show, and a new outcome ends the
  // busy state.
  const [outcome, setOutcome] = useState<Outcome | 'busy' | null>(null);
  const clear = async () => {
    setOutcome('busy');
    const answer = await shorts().clearVoiceOnly().catch(ignore);
    if (!answer?.ok) return setOutcome({ text: SOURCES.unreadable, failed: true });
    const { removed, bytes } = answer;
    // A successful answer may have removed nothing, which gets its own sentence instead of a zero.
    setOutcome({ text: removed > 0 ? PLATES.removed(removed, sizeText(bytes)) : PLATES.nothing });
  };
  return (
    <SettingRow
      name={PLATES.name}
      note={outcome && outcome !== 'busy' ? <OutcomeLine outcome={outcome} /> : PLATES.note}
    >
      <Button busy={outcome === 'busy'} onClick={clear}>
        {PLATES.clear}
      </Button>
    </SettingRow>
  );
}

/**
 * Lets the user download the speech model. It is large, and users of the server's speech recognition may not need it.
 */
export function SpeechModelRow() {
  const [state, setState] = useAnswer(readSpeech);
  // The selector matches the `data-remove-speech-model` attribute on the button below; change the
  // two together.
  const [armed, setArmed] = useArmed('[data-remove-speech-model]');
  const [hasFailed, setFailed] = useState(false);
  // Drawn only while the model is on disk and ready, so the row disappears once a deletion has
  // been read back.
  if (state?.model.status !== 'ready') return null;
  const press = async () => {
    // The first press only arms the button, which then asks for certainty. The second disarms it
    // and goes on to delete.
    setArmed(armed ? null : 'model');
    if (!armed) return;
    // A call that throws and one that answers false are both shown as not removed. A later success
    // clears the message.
    setFailed(!(await qxDesktop!.transcribe.deleteModel().catch(() => false)));
    // Reads the state again after a failure too, so the row follows what the core reports.
    await readSpeech().then(setState, ignore);
  };
  return (
    <SettingRow
      name={SPEECH_MODEL.name}
      note={
        hasFailed ? (
          <OutcomeLine outcome={{ text: SPEECH_MODEL.notRemoved, failed: true }} />
        ) : (
          SPEECH_MODEL.note(sizeText(state.model.sizeBytes))
        )
      }
    >
      <Button
        data-remove-speech-model
        kind={armed ? 'danger' : 'plain'}
        off={state.job !== null && SPEECH_MODEL.inUse}
        onClick={press}
      >
        {armed ? SPEECH_MODEL.reallyRemove : SPEECH_MODEL.remove}
      </Button>
    </SettingRow>
  );
}

export function LicenseList() {
  const [licenses] = useAnswer(readLicenses);
  const [isShown, setShown] = useState(false);
  // Covers both the time of loading and an empty list, so no row opens onto nothing.
  if (!licenses?.length) return null;
  return (
    <>
      <SettingRow name={ACCOUNT.licenses} note={ACCOUNT.licenseCount(licenses.length)}>
        <Button aria-expanded={isShown} onClick={() => setShown(!isShown)}>
          {isShown ? ACCOUNT.hide : ACCOUNT.show}
        </Button>
      </SettingRow>
      {isShown && (
        <ul className={styles.licenses}>
          {licenses.map(({ name, license, source }) => (
            <li key={name}>
              <span>{name}</span>
              {Boolean(source) && (
                <Button kind="quiet" onClick={() => pressed(shorts().openGplSource(), 'page')}>
                  {ACCOUNT.source}
                </Button>
              )}
              {license}
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
