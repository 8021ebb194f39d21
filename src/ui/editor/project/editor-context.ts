import type { SourceSeconds } from '#shared/clocks.ts';
import type { Project, Segment } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { registered } from '#ui/places/register.ts';
import { momentAt, playhead, secondsOf } from '../playing/playhead.ts';
import type { HistoryState } from './edit-history.ts';
import { panelMemory, rememberPanel } from './editor-prefs.ts';
import { type EditorState, editor } from './editor-store.ts';

/** The saved time of a cut's start may have been rounded to just before it. */
const SNAP_SECONDS = 0.05;
/** During playback, the position is saved at most this often. */
const WRITE_MS = 2000;

const shows = ({ sourceStart, sourceEnd }: Segment, moment: SourceSeconds) =>
  sourceStart <= moment && moment < sourceEnd;

interface EditorContext {
  clipId: string;
  playhead: SourceSeconds;
  tab: string | null;
}

export function restoreEditorContext(
  project: Project,
  saved: unknown,
  tabs: readonly string[],
): EditorContext | null {
  const { clipId, playhead: kept, tab } = asRecord(saved) ?? {};
  const clip = project.clips.find(({ id }) => id === clipId);
  if (!clip || typeof kept !== 'number' || !Number.isFinite(kept) || typeof tab !== 'string') return null;
  const { segments } = clip;
  const held = Math.min(Math.max(0, kept), project.source?.durationSeconds || Number.POSITIVE_INFINITY);
  const moment =
    segments.find(({ sourceStart }) => Math.abs(sourceStart - held) <= SNAP_SECONDS)?.sourceStart ?? held;
  const isShown = segments.some((cut) => shows(cut, moment));
  return {
    clipId: clip.id,
    playhead: isShown ? moment : (segments[0]?.sourceStart ?? moment),
    tab: tabs.includes(tab) ? tab : null,
  };
}

/** A clip that was requested by id starts from its beginning. */
export function openWhereLeft(history: HistoryState, clipId: string | undefined): void {
  const project = history.present;
  const { tab, playhead: last } = panelMemory(project.id) ?? {};
  const tabs = registered('tabs').map(({ id }) => id);
  const left = restoreEditorContext(
    project,
    { clipId: last?.clipId, playhead: last?.sourceSeconds, tab },
    tabs,
  );
  editor.resume(history, clipId ?? left?.clipId);
  editor.openTab(left?.tab ?? 'script');
  const { clip } = editor.get();
  if (!left || !clip || clipId) return;
  // The clip may show the same moment twice, so the cut is looked up first.
  const cut = clip.segments.find((each) => each.id === last?.segmentId && shows(each, left.playhead));
  playhead.seek(secondsOf(clip, { sourceSeconds: left.playhead, segmentId: cut?.id ?? null }));
}

export function rememberEditorContext(): () => void {
  /** Kept here, because the project may be closed before this is saved. */
  let last: { state: EditorState; seconds: number } | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const write = () => {
    clearTimeout(timer);
    timer = undefined;
    if (!last?.state.clip) return;
    const { project, clip, tab } = last.state;
    const moment = { clipId: clip.id, ...momentAt(clip, last.seconds) };
    rememberPanel(project.id, { clipId: clip.id, tab, playhead: moment }, Date.now());
  };
  const note = () => {
    const [before, state] = [last?.state, editor.get()];
    if (!state.clip) return;
    last = { state, seconds: playhead.get().seconds };
    if (state.tab !== before?.tab || state.clip.id !== before.clip?.id) write();
    else timer ??= setTimeout(write, WRITE_MS);
  };
  note();
  const ends = [editor.subscribe(note), playhead.subscribe(note)];
  window.addEventListener('pagehide', write);
  return () => {
    for (const end of ends) end();
    window.removeEventListener('pagehide', write);
    write();
  };
}
