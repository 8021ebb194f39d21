// The current download or upload. It continues while the user is on another screen.

import type { LibraryOrder, LibraryUploadForm } from '#church/library/requests.ts';
import type { FailedAnswer } from '#shared/answer.ts';
import { refreshAuth } from '#ui/account/auth-store.ts';
import { churchReasonText } from '#ui/features/church-home/ko-church.ts';
import { answered, church } from '#ui/features/church-thumbs/core-calls.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { DOWNLOAD_REASONS, JOB, type STAGES, UPLOAD_REASONS } from './ko-library.ts';

type Stage = keyof typeof STAGES;

export const libraryJob = createStore({
  /** Title of the video being transferred; null when there is none. */
  title: null as string | null,
  stage: 'download' as Stage,
  percent: null as number | null,
  /** The outcome of the last action, with the path of the saved file. */
  outcome: null as (Outcome & { path?: string }) | null,
  /** The upload form, kept until its upload has succeeded. */
  form: {
    title: '',
    season: 'other',
    slot: 'intro',
    sort: 0,
    keepOriginal: false,
  } as Required<LibraryUploadForm>,
  /** Counts successful uploads. A change makes the list reload. */
  uploads: 0,
});

async function follow<Answer>(title: string, first: Stage, call: () => Promise<Answer>) {
  libraryJob.set({ title, stage: first, percent: null, outcome: null });
  const stopListening = church().onLibraryProgress(({ stage, ratio }) =>
    libraryJob.set({ stage, percent: ratio === null ? null : runningPercent(ratio * 100) }),
  );
  const answer = await answered(call());
  stopListening();
  libraryJob.set({ title: null });
  return answer;
}

function tellFailure({ reason }: FailedAnswer, texts: Readonly<Record<string, string>>): void {
  const isStop = reason === 'canceled' || reason === 'cancelled';
  libraryJob.set({ outcome: { text: churchReasonText(reason, texts), failed: !isStop } });
  if (!isStop) void refreshAuth();
}

export async function downloadVideo(title: string, order: LibraryOrder): Promise<void> {
  const answer = await follow(title, 'download', () => church().libraryGet(order));
  if (!answer.ok) return tellFailure(answer, DOWNLOAD_REASONS);
  libraryJob.set({ outcome: { text: JOB.saved(answer.path.split(/[\\/]/).at(-1)!), path: answer.path } });
}

export async function uploadVideo(): Promise<void> {
  const { form } = libraryJob.get();
  const answer = await follow(form.title, 'pick', () => church().libraryUpload(form));
  if (!answer.ok) return tellFailure(answer, UPLOAD_REASONS);
  libraryJob.set({
    outcome: { text: JOB.uploaded(form.title) },
    form: { ...form, title: '' },
    uploads: libraryJob.get().uploads + 1,
  });
}
