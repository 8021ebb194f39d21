// A second transcription that uses the user's dictionary ends some time after the first. Its result replaces the first
// transcript as long as no clip was made.
import { storedSession } from '#editing/proposals/asking/ask.ts';
import type { DictionaryPair } from '#editing/script/dictionary-prompt.ts';
import { splitLongSentences } from '#editing/script/transcript-tools.ts';
import { transcriptKeyOf } from '#shared/project/checks/recommendation.ts';
import type { Project, Transcript } from '#shared/project/project-types.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { editor } from '../project/editor-store.ts';

/** Requests to the server wait for a second transcription that will end within this time. */
const WAIT_BUDGET_MS = 8000;

interface Hearing {
  projectId: string;
  /** The project's transcript, which the second transcription improves. */
  first: Transcript | undefined;
  entries: readonly DictionaryPair[];
  /** Estimated end of the transcription; null while unknown. */
  endsAt: number | null;
  grafted: Transcript | null;
}

/** The second transcription of the open project. */
export const dictGraft = createStore({ hearing: null as Hearing | null });
let unlisten = () => {};

function forget(): void {
  unlisten();
  dictGraft.set({ hearing: null });
}

/** Call this when the open project has received its transcript. */
export function followGraft(entries: readonly DictionaryPair[]): void {
  forget();
  const { id: projectId, transcript: first } = editor.get().project;
  const change = (fields: Partial<Hearing>) =>
    dictGraft.set({ hearing: { ...dictGraft.get().hearing!, ...fields } });
  const { onGraft, onDictProgress } = qxDesktop!.transcribe;
  const ends = [
    onGraft((graft) => graft.projectId === projectId && change({ grafted: graft.transcript, endsAt: null })),
    onDictProgress((progress) => {
      if (progress.projectId !== projectId) return;
      if ('done' in progress) forget();
      else if (progress.etaMs !== null) change({ endsAt: Date.now() + progress.etaMs });
    }),
  ];
  unlisten = () => {
    for (const end of ends.splice(0)) end();
  };
  dictGraft.set({ hearing: { projectId, first, entries, endsAt: null, grafted: null } });
}

/** Stops a second transcription whose result isn't needed any more, because it uses the computer for a long time. */
export function dropGraft(projectId: string): void {
  if (dictGraft.get().hearing?.projectId === projectId) forget();
  qxDesktop!.transcribe.cancel({ projectId, only: 'dict' }).catch(() => {});
}

/**
 * Applies the second transcript, unless a request about the first one is running, whose result would no longer fit.
 * Existing proposals stay.
 */
export function takeGraft(): void {
  const { hearing } = dictGraft.get();
  if (!hearing?.grafted) return;
  forget();
  const { project } = editor.get();
  const { first } = hearing;
  const session = storedSession(project);
  const transcript = splitLongSentences(hearing.grafted);
  if (first) editor.amend({ type: 'improve-transcript', first, transcript, entries: [...hearing.entries] });
  const { transcript: now } = editor.get().project;
  if (!session || !now || now === project.transcript) return;
  const transcriptKey = transcriptKeyOf(now);
  editor.amend({ type: 'set-recommendations', session: { ...session, transcriptKey } });
}

/** Returns the project for a request to the server, with the second transcript if that is ready in time. */
export async function withGraft(project: Project, budgetMs = WAIT_BUDGET_MS): Promise<Project> {
  if (dictGraft.get().hearing?.projectId !== project.id) return project;
  const deadline = Date.now() + budgetMs;
  const isNear = () => (dictGraft.get().hearing?.endsAt ?? Number.POSITIVE_INFINITY) < deadline;
  if (isNear()) {
    await new Promise<void>((done) => {
      const end = () => {
        clearTimeout(timer);
        leave();
        done();
      };
      const timer = setTimeout(end, budgetMs);
      const leave = dictGraft.subscribe(() => isNear() || end());
    });
  }
  if (editor.get().project.id !== project.id) return project;
  takeGraft();
  return editor.get().project;
}
