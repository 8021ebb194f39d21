/*
 * Shows a toast for one ended job of another project and marks jobs as seen. Rows from the job
 * store are narrowed to ended, unseen and not cancelled ones; those of the open project are marked
 * at once, while the rest may supply the toast's line.
 */
import { useEffect } from 'react';
import type { JobKind } from '../../../shell/stores/job-board.ts';
import { END_TOAST } from '../../copy/ko-home.ts';
import { lastFinishedJobLine } from '../../state/home/job-lines.ts';
import { jobs } from '../../state/home/job-store.ts';
import { useStore } from '../../state/kit/store.ts';
import { Toast } from '../kit/popup.tsx';

const SHOWN_MS = 8000;

/**
 * Without the desktop bridge the whole chain is skipped; a failed call is swallowed.
 */
const markSeen = (id: string) => void globalThis.qxDesktop?.jobs.seen(id).catch(() => {});

export interface EndToastProps {
  /** The project that is open: there one sees for oneself. */
  projectId: string;
  onOpen: (projectId: string, kind: JobKind) => void;
}

/** Tells whoever works on one project that something has ended in another. */
export function EndToast({ projectId, onOpen }: EndToastProps) {
  const rows = useStore(jobs, (state) => state.rows);
  const news = rows.filter((row) => row.endedAt !== null && !row.seen && row.reason !== 'cancelled');
  useEffect(() => {
    for (const row of news) if (row.projectId === projectId) markSeen(row.id);
  });
  const line = lastFinishedJobLine(news, (row) => row.projectId !== null && row.projectId !== projectId);
  const id = line?.id;
  // Depends on the id alone, so redraws for the same job do not restart the eight seconds, while
  // another job clears the old timer.
  useEffect(() => {
    if (!id) return;
    const timer = setTimeout(markSeen, SHOWN_MS, id);
    return () => clearTimeout(timer);
  }, [id]);
  const row = news.find((each) => each.id === id);
  if (!line || !row?.projectId) return null;
  const open = { label: END_TOAST.open, onClick: () => onOpen(row.projectId!, row.kind) };
  return <Toast text={line.text} tone={line.failed ? 'fail' : undefined} action={open} />;
}
