import { useEffect } from 'react';
import { lastFinishedJobLine } from '#ui/features/jobs/job-lines.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { go, usePlace } from '#ui/places/place.ts';
import { END_TOAST } from './ko-home.ts';

const SHOWN_MS = 8000;
/** Kinds of work before a project has clips. */
const ROAD_JOBS: readonly string[] = ['transcribe', 'recommend', 'longform'];

const markSeen = (id: string) => void qxDesktop!.jobs.seen(id).catch(() => {});

/** Tells a user who works on one project that work in another has ended. */
export function EndToast() {
  const { projectId } = usePlace();
  return projectId ? <OtherEnds projectId={projectId} /> : null;
}

/** `projectId` is the open project, whose own work needs no message. */
function OtherEnds({ projectId }: { projectId: string }) {
  const rows = useStore(jobs, (state) => state.rows);
  const news = rows.filter((row) => row.endedAt !== null && !row.seen && row.reason !== 'cancelled');
  useEffect(() => {
    for (const row of news) if (row.projectId === projectId) markSeen(row.id);
  });
  const line = lastFinishedJobLine(news, (row) => row.projectId !== null && row.projectId !== projectId);
  const id = line?.id;
  useEffect(() => {
    if (!id) return;
    const timer = setTimeout(markSeen, SHOWN_MS, id);
    return () => clearTimeout(timer);
  }, [id]);
  const row = news.find((each) => each.id === id);
  if (!line || !row?.projectId) return null;
  const place = { screen: ROAD_JOBS.includes(row.kind) ? 'road' : 'editor', projectId: row.projectId };
  const open = { label: END_TOAST.open, onClick: () => go(place) };
  return <Toast text={line.text} tone={line.failed ? 'fail' : undefined} action={open} />;
}
