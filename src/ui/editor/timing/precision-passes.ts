// Aligns words with the sound: first those of one clip, then all others in the background.
import type { AlignAnswer, AlignState } from '#captions/align/requests.ts';
import { failed } from '#shared/answer.ts';
import {
  type AlignedSentence,
  type PrecisionPlan,
  precisionSplit,
  readAlignedWords,
} from '#shared/project/captions/retime-plan.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { contentKey, type Passes, type PassServices, type Run } from './passes.ts';

/** The running background pass is waited for when it needs less than this. */
const SOON_MS = 20_000;
/** A pass that hasn't reported for this long counts as hanging. */
const STALE_MS = 15_000;

/** A key is empty when its pass has nothing to do. The background pass runs only when the clip is finished. */
function precisionRunKeys({ id, transcript }: Project, split: PrecisionPlan | null) {
  if (!transcript || !split) return { clip: '', rest: '' };
  const isEstimated = transcript.provider === 'gemini';
  const base = `${id}:${isEstimated ? contentKey(transcript) : transcript.words.length}`;
  const rangesOf = (sentences: readonly AlignedSentence[]) =>
    sentences.map(({ wordStart, wordEnd }) => `${wordStart}-${wordEnd}`).join();
  if (split.first.length > 0) return { clip: `${base}:${rangesOf(split.first)}`, rest: '' };
  if (split.rest.length === 0) return { clip: '', rest: '' };
  return { clip: '', rest: `${base}:rest${isEstimated ? `:${rangesOf(split.rest)}` : ''}` };
}

interface Asked {
  sentences: readonly AlignedSentence[];
  wordCount: number;
  /** The word times are a server's estimate, so that a failed attempt is recorded as well. */
  estimated: boolean;
  /** The background pass for the remaining words, after the one that clips wait for. */
  rest: boolean;
}

/** The edit that applies a pass's result; null when it changes nothing. */
function precisionCommand(
  { sentences, wordCount, estimated, rest }: Asked,
  answer: AlignAnswer,
): CommandOf<'precision-transcript'> | null {
  if (!answer.ok && !estimated) return null;
  const asked = sentences.map(({ wordStart, wordEnd }) => ({ from: wordStart, to: wordEnd }));
  return {
    type: 'precision-transcript',
    words: answer.ok ? readAlignedWords(answer.words) : [],
    ranges: estimated ? asked : 'covered' in answer ? answer.covered : [],
    wordCount,
    ...(rest && { rest }),
  };
}

interface AlignRun extends Run {
  sentences: readonly AlignedSentence[];
  startedAt: number;
  /** The latest report on the time that is left. */
  report?: { at: number; leftMs: number };
}

export function createPrecisionPasses({ bridge: { shorts }, land, fail, changed }: PassServices): Passes {
  const { precisionAlign } = shorts;
  const tried = new Set<string>();
  /** The open clip's pass and the background pass run together; the core gives the clip priority. */
  const runs: { clip: AlignRun | null; rest: AlignRun | null } = { clip: null, rest: null };
  /** Null until the core has responded. */
  let isReady: boolean | null = null;
  let waiting: ReturnType<typeof setTimeout> | undefined;

  function stop(): void {
    const living = [runs.clip, runs.rest].filter((run) => run?.isAlive);
    for (const run of living) run!.isAlive = false;
    if (living.length > 0) precisionAlign.cancel().catch(() => {});
  }

  function follow(state: AlignState | null): void {
    isReady = state?.deviceSupported === true && state.model.status === 'ready';
    if (!isReady) stop();
    const run = runs.clip ?? runs.rest;
    const { done = 0, total = 0 } = state?.alignProgress ?? {};
    if (run && total > 0) run.percent = Math.round((done / total) * 100);
    const at = Date.now();
    if (run && done > 0) run.report = { at, leftMs: ((at - run.startedAt) * (total - done)) / done };
    changed();
  }
  const unsubscribe = precisionAlign.onState(follow);
  void precisionAlign
    .getState()
    .catch(() => null)
    .then((state) => isReady === null && follow(state));

  async function runPreciseTiming(
    pass: keyof typeof runs,
    key: string,
    project: Project,
    sentences: readonly AlignedSentence[],
  ): Promise<void> {
    const { source, transcript } = project;
    const { words, provider } = transcript!;
    const [rest, estimated, startedAt] = [pass === 'rest', provider === 'gemini', Date.now()];
    const run: AlignRun = { isAlive: true, percent: null, sentences, startedAt };
    const asked = { sentences, wordCount: words.length, estimated, rest };
    runs[pass] = run;
    const answer: AlignAnswer = await precisionAlign
      .align({
        videoPath: source?.path ?? '',
        mediaDuration: source?.durationSeconds,
        background: rest,
        sentences,
        words: sentences.flatMap(({ wordStart, wordEnd }) =>
          words
            .slice(wordStart, wordEnd + 1)
            .map(({ text, start, index }) => ({ text, start, wordIndex: index })),
        ),
      })
      .catch(() => failed('failed'));
    runs[pass] = null;
    if (run.isAlive) {
      tried.add(key);
      const command = precisionCommand(asked, answer);
      if (command) land(command);
      if (!answer.ok) fail(answer.reason ?? 'failed', estimated);
    }
    const figures = {
      ms: Date.now() - startedAt,
      ok: answer.ok && run.isAlive,
      rest,
      sentences: sentences.length,
    };
    shorts.speed('precision', figures).catch(() => {});
    changed();
  }

  /** Returns the work that is left while this clip is open. */
  function dueFor(project: Project, clipId: string | null) {
    const split = precisionSplit(project, clipId);
    const { clip, rest } = precisionRunKeys(project, split);
    if (clip && !tried.has(clip)) return { pass: 'clip', key: clip, sentences: split!.first } as const;
    return rest && !tried.has(rest) ? ({ pass: 'rest', key: rest, sentences: split!.rest } as const) : null;
  }
  const needsOwnPass = (project: Project, clipId: string) => dueFor(project, clipId)?.pass === 'clip';

  /** The running background pass will soon align these sentences, so it isn't interrupted for them. */
  function comesWithRest(sentences: readonly AlignedSentence[]): boolean {
    clearTimeout(waiting);
    const { isAlive, report, sentences: coming = [] } = runs.rest ?? {};
    if (!isAlive || !report || Date.now() - report.at >= STALE_MS || report.leftMs > SOON_MS) return false;
    const starts = new Set(coming.map(({ wordStart }) => wordStart));
    if (!sentences.every(({ wordStart }) => starts.has(wordStart))) return false;
    waiting = setTimeout(changed, STALE_MS);
    return true;
  }

  return {
    start(project, wanted, openClipId) {
      if (!isReady || runs.clip) return;
      const clipId = wanted.find((id) => needsOwnPass(project, id)) ?? openClipId;
      const due = clipId === undefined ? null : dueFor(project, clipId);
      if (!due || (due.pass === 'clip' && comesWithRest(due.sentences))) return;
      if (!runs[due.pass]) void runPreciseTiming(due.pass, due.key, project, due.sentences);
    },
    isPending: (project, clipId) => isReady !== false && needsOwnPass(project, clipId),
    work() {
      const pass = (['clip', 'rest'] as const).find((name) => runs[name]?.isAlive);
      return pass ? { pass, percent: runs[pass]!.percent } : null;
    },
    stop,
    forgive: () => tried.clear(),
    end: unsubscribe,
  };
}
