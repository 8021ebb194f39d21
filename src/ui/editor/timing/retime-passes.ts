// Transcribes speech a second time where word times are only estimated: first around the clips that wait, then
// everywhere.
import { failed } from '#shared/answer.ts';
import { type AheadPlan, aheadPlan, hasGuessedWords } from '#shared/project/captions/retime-plan.ts';
import { needsRetime } from '#shared/project/captions/word-retime.ts';
import type { Project, Transcript, WordRange } from '#shared/project/project-types.ts';
import type { RetimeAheadAnswer, RetimeAnswer, RetimedWord } from '#transcribe/types.ts';
import { contentKey, type Passes, type PassServices, type Run } from './passes.ts';

const BUSY_RETRY_MS = 2000;
/** Reasons after which another attempt would have the same result. */
const GAVE_UP = ['mismatch', 'no-dtw'];

/** Returns one row per word. The word's text later shows whether the transcript has changed. */
function timingsOf({ words }: Transcript, measured: readonly RetimedWord[]) {
  const byIndex = new Map(measured.map((word) => [word.index, word]));
  return words.map((word) => {
    const { start, end } = byIndex.get(word.index) ?? word;
    return { index: word.index, text: word.text, start, end };
  });
}

export function createRetimePasses({ bridge: { transcribe }, land, fail, changed }: PassServices) {
  const tried = new Set<string>();
  const runs: { ahead: Run | null; retime: Run | null } = { ahead: null, retime: null };
  /** The words that were already transcribed again, for a transcript with this number of words. */
  let heard = { wordCount: 0, ranges: [] as WordRange[] };
  /** Why nothing can be transcribed now. Exports don't wait for this to change. */
  let obstacle: 'model-not-ready' | 'busy' | null = null;
  let isCoreHearing = false;
  let retry: ReturnType<typeof setTimeout> | undefined;

  const heardIn = (project: Project) =>
    heard.wordCount === project.transcript?.words.length ? heard.ranges : [];
  /** Identifies the transcript whose words need measuring. Empty when none do. */
  const keyOf = ({ source, transcript }: Project) =>
    source && transcript?.words.length && needsRetime(transcript)
      ? `${source.path}:${contentKey(transcript)}`
      : '';
  const isDue = (project: Project) => {
    const key = keyOf(project);
    return runs.retime?.isAlive === true || (!obstacle && key !== '' && !tried.has(key));
  };
  const isGuessed = (project: Project, clipId: string) => hasGuessedWords(project, clipId, heardIn(project));

  const tryLater = () => {
    clearTimeout(retry);
    retry = setTimeout(() => {
      if (isCoreHearing) return tryLater();
      obstacle = null;
      changed();
    }, BUSY_RETRY_MS);
  };

  const unsubscribe = transcribe.onState(({ model, job }) => {
    isCoreHearing = job !== null;
    if (obstacle === 'model-not-ready' && model.status === 'ready') obstacle = null;
    const run = runs[job?.stage === 'ahead' ? 'ahead' : 'retime'];
    if (run && job?.phase === 'aligning') run.percent = job.progress;
    changed();
  });

  /** `take` receives the result of a pass that has run. */
  async function hear(
    pass: keyof typeof runs,
    key: string,
    asked: Promise<RetimeAnswer | RetimeAheadAnswer>,
    take: (answer: RetimeAnswer | RetimeAheadAnswer) => void,
  ): Promise<void> {
    const run: Run = { isAlive: true, percent: null };
    runs[pass] = run;
    const answer = await asked.catch(() => failed('failed'));
    runs[pass] = null;
    const reason = answer.ok ? null : answer.reason;
    if (!run.isAlive) return changed();
    if (pass === 'retime' && reason === 'model-not-ready') obstacle = reason;
    else if (pass === 'retime' && (reason === 'busy' || reason === 'cancelled')) {
      // A running transcription has priority.
      obstacle = 'busy';
      tryLater();
    } else {
      tried.add(key);
      take(answer);
    }
    changed();
  }

  function hearAhead(project: Project, key: string, { windows, words, ranges }: AheadPlan): void {
    const transcript = project.transcript!;
    const wordCount = transcript.words.length;
    const request = { videoPath: project.source!.path, words, windows, language: transcript.language };
    void hear('ahead', key, transcribe.retimeAhead(request), (answer) => {
      // The clip then waits for the complete pass.
      if (!answer.ok) return;
      heard = { wordCount, ranges: [...heardIn(project), ...ranges] };
      land({
        type: 'retime-transcript',
        wordCount,
        timings: timingsOf(transcript, answer.words),
        ahead: ranges,
      });
    });
  }

  function hearAll(project: Project): void {
    const [source, transcript] = [project.source!, project.transcript!];
    const asked = transcribe.retime({
      videoPath: source.path,
      words: transcript.words.map(({ index, text, start, end }) => ({ index, text, start, end })),
      language: transcript.language,
      section: source.sectionInFile && source.section,
      durationSeconds: source.durationSeconds,
    });
    void hear('retime', keyOf(project), asked, (answer) => {
      const command = { type: 'retime-transcript', wordCount: transcript.words.length } as const;
      if (answer.ok) return land({ ...command, timings: timingsOf(transcript, answer.words) });
      const hasGivenUp = GAVE_UP.includes(answer.reason);
      if (hasGivenUp) land({ ...command, timings: null });
      fail(answer.reason, hasGivenUp);
    });
  }

  const passes: Passes = {
    start(project, wanted) {
      // While single parts are being transcribed, the core would refuse the complete pass.
      if (!isDue(project) || runs.ahead || runs.retime?.isAlive === false) return;
      const waiting = wanted.filter((clipId) => isGuessed(project, clipId));
      const plan = aheadPlan(project, waiting);
      const key = `${keyOf(project)}:${JSON.stringify(plan?.ranges)}`;
      if (plan && !tried.has(key)) hearAhead(project, key, plan);
      else if (!runs.retime) hearAll(project);
    },
    isPending: (project, clipId) => isDue(project) && isGuessed(project, clipId),
    work() {
      // Reported only once the core has started, because without a speech model it fails immediately.
      const pass = (['ahead', 'retime'] as const).find(
        (name) => runs[name]?.isAlive && runs[name].percent !== null,
      );
      return pass ? { pass, percent: runs[pass]!.percent } : null;
    },
    stop() {
      const living = [runs.ahead, runs.retime].filter((run) => run?.isAlive);
      for (const run of living) run!.isAlive = false;
      if (living.length > 0) transcribe.cancel({ only: 'retime' }).catch(() => {});
    },
    forgive: () => tried.clear(),
    end() {
      clearTimeout(retry);
      unsubscribe();
    },
  };
  return { ...passes, isDue };
}
