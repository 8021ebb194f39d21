import { editor } from './editor-store.ts';

/** Calls `act` when the editor next opens a project, if it is this one. A project that is open now must close first. */
export function onceOpen(projectId: string, act: () => unknown): void {
  const idNow = () => editor.get().project.id;
  let wasClosed = idNow() === '';
  const leave = editor.subscribe(() => {
    wasClosed ||= idNow() === '';
    if (!wasClosed || idNow() === '') return;
    leave();
    // Runs after the project has opened, because opening also selects a tab.
    if (idNow() === projectId) queueMicrotask(act);
  });
}
