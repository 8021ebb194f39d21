// The second hearing with the user's dictionary ends some time after the transcript is there. What it finds is taken as
// long as no clip was made of the first one.
import { storedSession } from '#editing/proposals/asking/ask.ts';
import type { DictionaryPair } from '#editing/script/dictionary-prompt.ts';
import { splitLongSentences } from '#editing/script/transcript-tools.ts';
import type { Project, Transcript } from '#shared/project/project-types.ts';
import { transcriptKeyOf } from '#shared/project/recommendation.ts';
import { createStore } from '#ui/kit/store.ts';
import { editor } from './editor-store.ts';

/** A call to the server waits for a hearing that will end within this time. */
const WAIT_BUDGET_MS = 8000;

interface Hearing {
  projectId: string;
  /** The project's transcript, which the hearing improves. */
  first: Transcript | undefined;
  entries: readonly DictionaryPair[];
  /** When it is expected to end; null while nobody can tell. */
  endsAt: number | null;
  grafted: Transcript | null;
}

/** Of the open project. */
export const dictGraft = createStore({ hearing: null as Hearing | null });
let unlisten = () => {};

function forget(): void {
  unlisten();
  dictGraft.set({ hearing: null });
}

/** To be called when the open project has got its transcript. */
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

/** Nobody would take what the hearing finds any more, and it keeps the machine busy for long. */
export function dropGraft(projectId: string): void {
  if (dictGraft.get().hearing?.projectId === projectId) forget();
  qxDesktop!.transcribe.cancel({ projectId, only: 'dict' }).catch(() => {});
}

/** Not while an answer about the first transcript is awaited: it would no longer fit. Proposals that are there stay. */
export function takeGraft(): void {
  const { hearing } = dictGraft.get();
  if (!hearing?.grafted) return;
  forget();
  const { project } = editor.get();
  if (project.transcript !== hearing.first || project.clips.length > 0) return;
  const session = storedSession(project);
  const transcript = splitLongSentences(hearing.grafted);
  editor.note({ type: 'set-transcript', transcript, entries: [...hearing.entries] });
  if (!session) return;
  const transcriptKey = transcriptKeyOf(editor.get().project.transcript!);
  editor.note({ type: 'set-recommendations', session: { ...session, transcriptKey } });
}

/** The project to ask the server about: with the second hearing when that is there, or comes in time. */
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
