/*
 * Runs the transcription step of one project on screen and hands the resulting transcript to the
 * caller. The state lives in the project's preparation, not here, so the screen only starts, stops
 * and reads it. An effect starts an idle preparation once the dictionary wait is over, and a
 * second effect delivers a transcript that has sentences. In between, the step decides whether the
 * trouble view, the model download or the speech view is drawn, the last two inside one common
 * frame. An attached subtitle file ends the run and goes straight to the caller.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { DictionaryPair } from '#editing/script/dictionary-prompt.ts';
import type { Project, Transcript } from '#shared/project/project-types.ts';
import type { TranscribeLanguage } from '#transcribe/types.ts';
import { isLongProject } from '#ui/editor/controls/auto-recommend.ts';
import { FlowBar } from '#ui/features/intake/flow-bar.tsx';
import {
  languageOfVideo,
  noteVideoLanguage,
  rememberSpeechLanguage,
} from '#ui/features/intake/speech-language.ts';
import { heardPercent, jobLabel } from '#ui/features/jobs/job-lines.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Select } from '#ui/kit/controls/fields.tsx';
import { TELLING_SHARE, VideoStill } from '#ui/kit/films/video-still.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { NO_PROGRAM, reasonText } from '#ui/kit/words/ko-reasons.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { FailChoices } from './fail-choices.tsx';
import { FAILED, LANGUAGES, MODEL, PHASES, PREPARE } from './ko-prepare.ts';
import { type PreparationState, preparationOf } from './preparation.ts';
import styles from './prepare.module.css';
import { sentencesOf, type TranscribeProgressView, transcribeProgressView } from './prepare.ts';
import { ProgressPicture } from './progress-picture.tsx';
import { SubtitleInput } from './subtitle-input.tsx';
import { useDictionaryWait } from './use-dictionary-wait.ts';

const LANGUAGE_CHOICES = (Object.keys(LANGUAGES) as TranscribeLanguage[]).map((value) => ({
  value,
  label: LANGUAGES[value],
}));

interface PrepareScreenProps {
  project: Project;
  /**
   * The entries are the corrections sent with this transcription; they are empty for an attached
   * subtitle file.
   */
  onTranscript: (transcript: Transcript, entries: readonly DictionaryPair[]) => void;
  /** Continues without a transcript. */
  onSkip: () => void;
  onHome: () => void;
}

/** Transcribes the video. It starts automatically and continues when the screen is closed. */
export function PrepareScreen({ project, onTranscript, onSkip, onHome }: PrepareScreenProps) {
  // The lookup is by project id, so repeated renders get the same object and a reopened screen
  // joins a run in progress.
  const preparation = preparationOf(qxDesktop!, project);
  const state = useStore(preparation, (all) => all);
  const { ready, entries } = useDictionaryWait(qxDesktop!.shorts.dictionary);
  const fingerprint = project.source?.fingerprint;
  const [language, setLanguage] = useState(() => languageOfVideo(fingerprint));
  const subtitles = useRef<{ open: () => void }>(null);

  // `choice` is spread last, so a language given there wins over the one in the component's state.
  // The dictionary entries are read from their ref at the moment of the call.
  const start = (choice: { local?: boolean; language?: TranscribeLanguage } = {}) => {
    if (fingerprint) noteVideoLanguage(fingerprint, choice.language ?? language);
    void preparation.start({ entries: entries.current, language, ...choice });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the first start happens by itself
  useEffect(() => {
    // A preparation that is running, stopped, failed or done is left alone when the screen
    // reopens. Starting leaves "idle" synchronously, so a repeated effect can't start a second
    // run.
    if (ready && preparation.get().step === 'idle') start();
  }, [ready, preparation]);

  // While this is true, a finished transcript is held back, so the screen isn't left in the middle
  // of choosing a subtitle file. The effect below runs again when it turns false.
  const [isChoosing, setChoosing] = useState(false);
  // The ref keeps the newest callback out of the effect's dependencies. Otherwise a parent that
  // passes a new function on each render would receive the same transcript again.
  const heard = useRef(onTranscript);
  heard.current = onTranscript;
  const { step, transcript, failure, hasServer } = state;
  // A transcription that succeeds without a single sentence is treated as an ending that needs a
  // choice, not as a result.
  const isSilent = step === 'done' && transcript?.sentences.length === 0;
  useEffect(() => {
    if (transcript && transcript.sentences.length > 0 && !isChoosing)
      heard.current(transcript, preparation.get().entries);
  }, [transcript, preparation, isChoosing]);

  // After a failure, a stop or a silent result, this just stores the language, and the next retry
  // uses it.
  const speak = async (next: TranscribeLanguage) => {
    setLanguage(next);
    rememberSpeechLanguage(next);
    // Another language may need no download, or another one.
    if (step !== 'speech' && step !== 'model') return;
    // Cancelling names the project, not a particular run, so it has to finish before the new run
    // begins, or it could hit that one.
    await preparation.stop();
    // The language is passed explicitly because `language` in this closure still holds the
    // previous value.
    start({ language: next });
  };
  const attach = () => subtitles.current!.open();
  // The model view needs an amount to show. Everything else that isn't over gets the speech view,
  // including "done" with sentences until the caller moves on.
  const Working = step === 'model' && state.model ? ModelWork : SpeechWork;
  const isOver = step === 'failed' || step === 'stopped' || isSilent;
  return (
    <div className={styles.screen}>
      <FlowBar project={project} at={1} long={isLongProject(project.id)} onHome={onHome} />
      <main className={styles.body}>
        {isOver ? (
          <Trouble state={state}>
            <FailChoices
              code={failure?.code ?? null}
              canLocal={hasServer}
              onRetry={start}
              onLocal={() => start({ local: true })}
              onAttach={attach}
              onSkip={onSkip}
            />
          </Trouble>
        ) : (
          <Working project={project} state={state}>
            <footer className={styles.actions}>
              <Button onClick={attach}>{PREPARE.attach}</Button>
              <Button kind="quiet" onClick={() => void preparation.stop()}>
                {PREPARE.cancel}
              </Button>
            </footer>
          </Working>
        )}
        <div className={styles.language}>
          {PREPARE.language}
          <Select label={PREPARE.language} value={language} choices={LANGUAGE_CHOICES} onChange={speak} />
        </div>
      </main>
      <SubtitleInput
        ref={subtitles}
        sourceSeconds={project.source?.durationSeconds ?? 0}
        onChoosing={setChoosing}
        onTranscript={(own) => {
          // Before its first await, stopping invalidates the current run and clears the state. A
          // late answer or a transcript held back during the choice therefore can't follow the
          // user's own subtitles.
          void preparation.stop();
          onTranscript(own, []);
        }}
      />
    </div>
  );
}

/**
 * The order of the cases matters: a failure comes first, then a stop, and what remains is the
 * silent result, which has neither.
 */
function Trouble({ state, children }: { state: PreparationState; children: ReactNode }) {
  const { step, failure } = state;
  const [title, text] = failure
    ? [failure.of === 'model' ? MODEL.failed : FAILED.title, troubleText(failure)]
    : step === 'stopped'
      ? [FAILED.stopped, FAILED.stoppedText]
      : [FAILED.silent, FAILED.silentText];
  return (
    <section className={styles.trouble} role={failure ? 'alert' : 'status'}>
      <h1>{title}</h1>
      <p>{text}</p>
      {children}
    </section>
  );
}

/**
 * The preparation reports "file" for speech when the source is marked silent, hence the text about
 * missing sound. The same code for the model gets the general reason.
 */
function troubleText({ of, code }: NonNullable<PreparationState['failure']>): string {
  if (of === 'speech' && code === 'file') return FAILED.noSound;
  return code === 'tool' ? NO_PROGRAM : reasonText(code);
}

interface WorkProps {
  project: Project;
  state: PreparationState;
  children: ReactNode;
}

function ModelWork({ project, state, children }: WorkProps) {
  // The assertion holds because the screen picks this view only when `model` is set. With 30 of
  // 120 bytes, 25 goes into `runningPercent`.
  const { done, of } = state.model!;
  return (
    <Work
      title={MODEL.title}
      text={MODEL.why}
      project={project}
      percent={runningPercent((100 * done) / of)}
      phase={MODEL.size(sizeText(done), sizeText(of))}
      endsAt={state.endsAt}
    >
      {children}
    </Work>
  );
}

function SpeechWork({ project, state, children }: WorkProps) {
  const { job, endsAt, heard, chunks } = state;
  const rows = useStore(jobs, (all) => all.rows);
  // Ended rows of the same project are skipped. Until an open row exists, no percentage is shown.
  const row = rows.find((each) => each.projectId === project.id && each.endedAt === null);
  const isWaiting = row?.state === 'waiting';
  const now = useNow(1000, !isWaiting);
  // Pieces stay in order of arrival, not of the video, so the last line is the newest and can
  // serve as the caption. An order of [1, 0] lists piece 1 first.
  const texts = chunks?.order.flatMap((index) => chunks.texts[index]!.map(({ text }) => text));
  // An empty list of piece texts stays empty; the preview text is used only when there is no piece
  // record at all.
  const lines = texts ?? sentencesOf(heard);
  return (
    <Work
      title={PREPARE.title}
      text={PREPARE.leave}
      project={project}
      share={(job?.progress ?? 0) / 100}
      caption={lines.at(-1)}
      view={transcribeProgressView(job, project.source?.durationSeconds ?? 0)}
      percent={row && !isWaiting ? heardPercent(row, now) : null}
      phase={isWaiting ? jobLabel(row, now).detail : job ? PHASES[job.phase] : PREPARE.starting}
      endsAt={isWaiting ? null : endsAt}
    >
      {!isWaiting && <Heard lines={lines} />}
      {children}
    </Work>
  );
}

interface WorkFrameProps {
  title: string;
  text: string;
  project: Project;
  /** The share of the video that was transcribed. The picture shows that position. */
  share?: number;
  caption?: string;
  view?: TranscribeProgressView | null;
  percent: number | null;
  phase: string | null;
  /**
   * In clock milliseconds, like `now`. An estimate that is null or already past is not displayed.
   */
  endsAt: number | null;
  children: ReactNode;
}

function Work({ title, text, project: { source }, share = 0, ...shown }: WorkFrameProps) {
  const { caption, view = null, percent, phase, endsAt, children } = shown;
  const now = useNow(1000);
  // When the user chose a part of the file, only that part is transcribed.
  const part = source?.sectionInFile && source.section;
  // The share counts within this range. With a section from 60 to 160 and a share of 0.4, the
  // still is at 100 seconds, provided `TELLING_SHARE` is no larger than 0.4.
  const { from, to } = part || { from: 0, to: source?.durationSeconds ?? 0 };
  return (
    <section className={styles.work}>
      <header className={styles.head}>
        <h1>{title}</h1>
        <p>{text}</p>
      </header>
      <div className={styles.picture}>
        {source && (
          <VideoStill src={source.playbackUrl} at={from + Math.max(TELLING_SHARE, share) * (to - from)} />
        )}
        {caption && <span className={styles.caption}>{caption}</span>}
      </div>
      <div className={styles.progress}>
        <ProgressPicture view={view} percent={percent} />
        <p className="figures">
          {percent !== null && <strong>{percent}%</strong>}
          <span>{phase}</span>
          <span>{endsAt !== null && endsAt > now && PREPARE.left((endsAt - now) / 1000)}</span>
        </p>
      </div>
      {children}
    </section>
  );
}

function Heard({ lines }: { lines: readonly string[] }) {
  // Attached to the last line only. The effect depends on the number of lines, so a last line that
  // merely grows doesn't scroll, and an empty list leaves the ref null.
  const end = useRef<HTMLLIElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls with every line
  useEffect(() => void end.current?.scrollIntoView({ block: 'nearest' }), [lines.length]);
  return (
    <div className={styles.heard}>
      <h2>{PREPARE.heard}</h2>
      {lines.length === 0 && <p>{PREPARE.noneYet}</p>}
      <ol>
        {lines.map((line, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same words may be heard again
          <li key={place} ref={place === lines.length - 1 ? end : undefined}>
            {line}
          </li>
        ))}
      </ol>
    </div>
  );
}
