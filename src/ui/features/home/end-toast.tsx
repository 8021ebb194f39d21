import { useEffect } from 'react';
import type { JobRow } from '#shell/stores/job-board.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { jobPlace, lastFinishedJobLine } from '#ui/features/jobs/job-lines.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { go, usePlace } from '#ui/places/place.ts';
import { END_TOAST } from './ko-home.ts';

const SHOWN_MS = 8000;

const markSeen = (id: string) => void qxDesktop!.jobs.seen(id).catch(() => {});

/**
 * Tells a user who works on one project that work in another has ended. What an AI makes belongs to no project, so its
 * end is told wherever its results aren't shown.
 */
export function EndToast() {
  const { screen, projectId } = usePlace();
  const isAtAi = useEditor(({ tab }) => (projectId ? tab === 'ai' : screen === 'assets'));
  const rows = useStore(jobs, (state) => state.rows);
  const isSeen = (row: JobRow) => (row.kind === 'ai' ? isAtAi : row.projectId === projectId);
  const isToldHere = ({ kind }: JobRow) => kind === 'ai' || projectId !== undefined;
  const news = rows.filter((row) => row.endedAt !== null && !row.seen && row.reason !== 'cancelled');
  useEffect(() => {
    for (const row of news) if (isToldHere(row) && isSeen(row)) markSeen(row.id);
  });
  const line = lastFinishedJobLine(
    news,
    (row) => isToldHere(row) && !isSeen(row) && (row.kind === 'ai' || row.projectId !== null),
  );
  const id = line?.id;
  useEffect(() => {
    if (!id) return;
    const timer = setTimeout(markSeen, SHOWN_MS, id);
    return () => clearTimeout(timer);
  }, [id]);
  const row = news.find((each) => each.id === id);
  if (!line || !row) return null;
  const open = () => (row.kind === 'ai' && projectId ? editor.openTab('ai') : go(jobPlace(row)!));
  return (
    <Toast
      text={row.title ? MAKE_TEXTS.ofClip(row.title, line.text) : line.text}
      tone={line.failed ? 'fail' : undefined}
      action={{ label: END_TOAST.open, onClick: open }}
    />
  );
}
