import { useEffect, useState } from 'react';
import { seedEmptyClip } from '#editing/cuts/seed-clip.ts';
import { createRevisionSender, type Version } from '#shared/changes.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { Project } from '#shared/project/project-types.ts';
import { SOURCE_TEXTS } from '../controls/ko-editor.ts';
import { followClip, playhead } from '../playing/playhead.ts';
import { timing } from '../timing/timing.ts';
import { activity, isMakingFilms } from './activity.ts';
import { projectTurn } from './change-project.ts';
import { startHistory } from './edit-history.ts';
import { openWhereLeft } from './editor-context.ts';
import { editor } from './editor-store.ts';
import { keepHistory, takeHistory } from './kept-histories.ts';
import { createProjectSaver, type ProjectSaver } from './project-saver.ts';

/** `missingPath`: where the project's missing video should be. */
type Opening = { saver: ProjectSaver; missingPath: string | null } | { failure: string } | null;

/** Tells the user once that the video file has changed since the last time, and stores the new one. */
async function acceptChangedSource({ id, source }: Project): Promise<void> {
  if (source?.fingerprint) editor.say(SOURCE_TEXTS.changed);
  const answer = source && (await qxDesktop!.project.fingerprint({ path: source.path }));
  if (!answer || !('fingerprint' in answer) || editor.get().project.id !== id) return;
  const { fingerprint } = answer;
  const version = source.fingerprint ? fingerprint : source.version;
  editor.amend({ type: 'set-source', source: { ...source, fingerprint, version } });
}

const PRESSES = ['pointerdown', 'pointerup', 'pointercancel'];

/** `loaded` is the project as read from the disk. */
function createProjectWriter(id: string, loaded: Version) {
  const send = createRevisionSender((revision) => qxDesktop!.project.saveRevision({ id, revision }), loaded);
  return async (project: Project): Promise<string | null> => {
    const answer = await send(project);
    return answer.ok ? null : (answer.reason ?? 'failed');
  };
}

interface OpenOptions {
  clipId?: string;
  /** The user can still undo after leaving the project and coming back. */
  keepsHistory?: boolean;
}

/** Opens a project in the editor, and saves it from then on. The returned function closes it. */
export function openProject(
  projectId: string,
  { clipId, keepsHistory = false }: OpenOptions,
  tell: (opening: Opening) => void,
): () => void {
  let saver: ProjectSaver | null = null;
  let leaveTiming: (() => void) | null = null;
  let isShown = true;
  let isPressed = false;
  let missingPath: string | null = null;
  const notePress = ({ type }: Event) => {
    isPressed = type === 'pointerdown';
  };
  const open = async () => {
    const answer = await qxDesktop!.project.load({ id: projectId });
    if (!isShown) return;
    if (!answer.ok) return tell({ failure: answer.reason ?? 'failed' });
    const stored = normalizeProject(answer.project);
    if (!stored) return tell({ failure: 'corrupt' });
    const project = stored.clips.reduce((seeded, { id }) => seedEmptyClip(seeded, id), stored);
    const kept = keepsHistory ? takeHistory(project) : null;
    openWhereLeft(kept?.history ?? startHistory(project), clipId);
    for (const command of kept?.noted ?? []) editor.amend(command);
    const write = createProjectWriter(projectId, { name: answer.versionName, value: answer.project });
    saver = createProjectSaver({ editor, write, isDragging: () => isPressed });
    saver.subscribe(() => activity.set({ isSaving: !saver!.get().saved }));
    if (answer.sourceStatus === 'changed') void acceptChangedSource(project);
    missingPath = answer.sourceStatus === 'missing' ? (project.source?.path ?? null) : null;
    if (!missingPath) leaveTiming = timing.follow();
    tell({ saver, missingPath });
  };
  /** The video may lie on a disk that is taken out, or put back, while the project is open. */
  const lookForSource = async () => {
    const path = editor.get().project.source?.path;
    if (!saver || !path) return;
    const isThere = await qxDesktop!.project.fingerprint({ path }).then(
      (answer) => 'fingerprint' in answer,
      () => false,
    );
    if (!isShown || editor.get().project.source?.path !== path) return;
    const before = missingPath;
    missingPath = isThere ? null : path;
    // Without the video, the captions' times couldn't be made exact.
    if (isThere) leaveTiming ??= timing.follow();
    if (missingPath !== before) tell({ saver, missingPath });
  };
  const unfollowSource = editor.subscribe(() => {
    // The user has chosen the missing video at another place.
    if (missingPath && editor.get().project.source?.path !== missingPath) void lookForSource();
  });
  let isExporting = false;
  const unfollowExports = activity.subscribe(() => {
    const wasExporting = isExporting;
    isExporting = isMakingFilms();
    if (wasExporting && !isExporting) void lookForSource();
  });
  window.addEventListener('focus', lookForSource);
  projectTurn(open).catch(() => isShown && tell({ failure: 'failed' }));
  const unfollow = followClip(editor, playhead);
  const flush = () => void saver?.flush();
  window.addEventListener('pagehide', flush);
  for (const name of PRESSES) window.addEventListener(name, notePress, true);
  return () => {
    isShown = false;
    leaveTiming?.();
    unfollowSource();
    unfollowExports();
    window.removeEventListener('focus', lookForSource);
    window.removeEventListener('pagehide', flush);
    for (const name of PRESSES) window.removeEventListener(name, notePress, true);
    // The project may be opened again at once, or changed while it is closed.
    const saving = saver?.end().finally(() => activity.set({ isSaving: false }));
    if (saving) void projectTurn(() => saving);
    unfollow();
    playhead.pause();
    if (saver && keepsHistory) keepHistory(editor.get().history);
    editor.close();
    tell(null);
  };
}

/** The project is open while the component is shown. */
export function useOpenProject(
  projectId: string,
  clipId?: string,
  { keepsHistory }: Pick<OpenOptions, 'keepsHistory'> = {},
): Opening {
  const [opening, setOpening] = useState<Opening>(null);
  useEffect(
    () => openProject(projectId, { clipId, keepsHistory }, setOpening),
    [projectId, clipId, keepsHistory],
  );
  return opening;
}
