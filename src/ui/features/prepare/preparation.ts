// Transcribes a video, after downloading the speech model if needed. It continues in the background, and reopening the
// project shows its current state.
import type { QxDesktop } from '#bridge/contract.ts';
import { type DictionaryPair, dictionaryPrompt } from '#editing/script/dictionary-prompt.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import type { Project, Transcript } from '#shared/project/project-types.ts';
import type { TranscribeJob, TranscribeLanguage, TranscribeState } from '#transcribe/types.ts';
import { auth, refreshAuth } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { capture } from '#ui/kit/state/capture.ts';
import { type Amount, createPace } from '#ui/kit/state/pace.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { type ChunkTexts, collectChunkTexts } from './prepare.ts';

export interface PreparationState {
  /** "idle": not started yet. */
  step: 'idle' | 'model' | 'speech' | 'stopped' | 'failed' | 'done';
  /** Downloaded and total bytes of the speech model. */
  model: Amount | null;
  job: TranscribeJob | null;
  /** The latest words recognised on this computer. */
  heard: string;
  chunks: ChunkTexts | null;
  /** Estimated end, in milliseconds of the clock. */
  endsAt: number | null;
  failure: { code: FailCode; of: 'model' | 'speech' } | null;
  /** Whether a server can transcribe, too. */
  hasServer: boolean;
  transcript: Transcript | null;
  /** The user's corrections, sent with the transcription. */
  entries: readonly DictionaryPair[];
}

const NOTHING: PreparationState = {
  step: 'idle',
  model: null,
  job: null,
  heard: '',
  chunks: null,
  endsAt: null,
  failure: null,
  hasServer: false,
  transcript: null,
  entries: [],
};

const STOPPED: PreparationState = { ...NOTHING, step: 'stopped' };

type PreparationBridge = Pick<QxDesktop, 'transcribe'>;

/** What is heard of a project's video. If only a part was downloaded, the file contains nothing else. */
export const videoToHear = ({ id, source }: Pick<Project, 'id' | 'source'>) => ({
  projectId: id,
  videoPath: source?.path ?? '',
  durationSeconds: source?.durationSeconds,
  section: source?.sectionInFile ? source.section : undefined,
});

interface StartChoice {
  entries?: readonly DictionaryPair[];
  /** Korean if undefined. */
  language?: TranscribeLanguage;
  /** Transcribes on this computer instead of a server. */
  local?: boolean;
}

type Preparation = ReturnType<typeof createPreparation>;

export function createPreparation(
  { transcribe }: PreparationBridge,
  { id, name, source }: Pick<Project, 'id' | 'name' | 'source'>,
) {
  const store = createStore<PreparationState>(NOTHING);
  const videoPath = source?.path ?? '';
  let turn = 0;
  let pace = createPace();

  const fail = (of: 'model' | 'speech', code: FailCode = 'failed'): false => {
    store.set({ step: 'failed', model: null, failure: { of, code } });
    capture('error_shown', { where: of === 'model' ? of : 'transcribe', code });
    return false;
  };

  const show = ({ model, job }: TranscribeState) => {
    const { step, heard, chunks } = store.get();
    if (step === 'model' && model.progress) {
      const amount = { done: model.progress.receivedBytes, of: model.progress.totalBytes };
      store.set({ model: amount, endsAt: pace(amount) });
    }
    if (step !== 'speech' || job?.videoPath !== videoPath || job.phase === 'aligning') return;
    store.set({
      job,
      heard: job.preview || heard,
      chunks: collectChunkTexts(chunks, job),
      endsAt: job.phase === 'transcribing' ? pace({ done: job.progress, of: 100 }) : null,
    });
  };

  /** Resolves when no model download is running. */
  const modelAtRest = () =>
    new Promise<void>((done) => {
      const end = transcribe.onState(({ model }) => {
        if (model.status === 'downloading') return;
        end();
        done();
      });
    });

  /** Downloads the speech model if needed and returns whether it is installed. */
  const bringModel = async (mine: () => boolean): Promise<boolean> => {
    for (;;) {
      const state = await transcribe.getState();
      if (!mine()) return false;
      if (!state) return fail('model');
      const { status, deviceSupported, sizeBytes, partBytes = 0 } = state.model;
      if (status === 'ready') return true;
      if (!deviceSupported) return fail('model', 'memory');
      store.set({ step: 'model', model: { done: partBytes, of: sizeBytes }, endsAt: null });
      const answer = await transcribe.downloadModel();
      if (!mine()) return false;
      if (answer.ok) return true;
      if (answer.reason === 'cancelled') {
        store.set(STOPPED);
        return false;
      }
      if (answer.reason !== 'busy') return fail('model', answer.code);
      // Another project is downloading the same model.
      await modelAtRest();
    }
  };

  const run = async (choice: StartChoice, mine: () => boolean): Promise<void> => {
    const { entries = [], language, local = false } = choice;
    if (source?.silent) return void fail('speech', 'file');
    const state = await transcribe.getState();
    if (!mine()) return;
    const hasServer = Boolean(state?.cloud);
    store.set({ hasServer });
    // The state names no server before the user has agreed, and starting a transcription asks for that agreement.
    const triesServer = !local && (hasServer || auth.get().state?.signedIn === true);
    if (!triesServer && !(await bringModel(mine))) return;
    pace = createPace();
    store.set({ step: 'speech', model: null, endsAt: null });
    // The transcription may have begun during the download, and its next report may take a while.
    if (state) show(state);
    const answer = await transcribe.start({
      ...videoToHear({ id, source }),
      title: name,
      prompt: dictionaryPrompt(entries),
      entries: [...entries],
      language,
      ...(local && { provider: 'whisper' }),
    });
    if (!mine()) return;
    if (triesServer) void refreshAuth();
    if (!answer.ok && answer.reason === 'terms') {
      const { next } = await answerRefusal(answer.reason, { canLocal: true });
      if (!mine()) return;
      return next === 'stop' ? store.set(STOPPED) : run({ ...choice, local: next === 'local' }, mine);
    }
    // The server can't be used after all, and this computer has no speech model yet.
    if (!answer.ok && answer.reason === 'model-not-ready' && triesServer) {
      return run({ ...choice, local: true }, mine);
    }
    if (answer.ok) store.set({ step: 'done', transcript: answer.transcript, entries });
    else if (answer.reason === 'cancelled') store.set(STOPPED);
    else fail('speech', answer.code);
  };

  return {
    get: store.get,
    subscribe: store.subscribe,

    /** Does nothing while a transcription runs. Resolves when it has ended, in whatever way. */
    async start(choice: StartChoice = {}): Promise<void> {
      const { step } = store.get();
      if (step === 'model' || step === 'speech') return;
      const own = ++turn;
      const mine = () => own === turn;
      store.set({ ...NOTHING, step: 'speech' });
      const unsubscribe = transcribe.onState((state) => mine() && show(state));
      try {
        await run(choice, mine);
      } catch {
        if (mine()) fail('speech', 'failed');
      } finally {
        unsubscribe();
      }
    },

    async stop(): Promise<void> {
      const { step } = store.get();
      turn += 1;
      store.set(STOPPED);
      if (step !== 'model') await transcribe.cancel({ projectId: id });
      // The model download continues if another project waits for it.
      else if (![...running.values()].some((each) => each.get().step === 'model'))
        await transcribe.cancelDownload();
    },
  };
}

const running = new Map<string, Preparation>();

/** Returns the project's preparation. There is one per project until the page closes. */
export function preparationOf(bridge: PreparationBridge, project: Project): Preparation {
  const known = running.get(project.id);
  if (known) return known;
  const preparation = createPreparation(bridge, project);
  running.set(project.id, preparation);
  return preparation;
}

export const knownPreparation = (projectId: string): Preparation | undefined => running.get(projectId);

/** Call this when the project has its transcript or was deleted. */
export const forgetPreparation = (projectId: string) => void running.delete(projectId);
