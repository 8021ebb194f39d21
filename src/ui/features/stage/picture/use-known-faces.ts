import { useEffect } from 'react';
import type { AutomaticCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { areFacesKnown, lookForFaces } from './known-faces.ts';

/** Milliseconds after an edit before new cuts are searched. */
const REST_MS = 700;
const AGAIN_AFTER_MS = 10_000;

/** Sources in which faces can't be detected. */
const refused = new Set<string>();

/**
 * Searches the open clip for faces after each edit, and applies what `commandsFor` then returns. These are measured
 * values, so they make no undo step.
 */
export function useKnownFaces(
  commandsFor: (project: Project, clip: Clip) => AutomaticCommand[] | Promise<AutomaticCommand[]>,
): void {
  const clip = useEditor((state) => state.clip);
  useEffect(() => {
    const restMs = clip && areFacesKnown(editor.get().project, clip) ? 0 : REST_MS;
    let timer = clip ? setTimeout(settle, restMs) : undefined;
    async function settle() {
      const { project } = editor.get();
      const path = project.source?.path ?? '';
      const why = refused.has(path) ? null : await lookForFaces(project, clip!);
      if (!timer) return;
      if (why === 'busy') timer = setTimeout(settle, AGAIN_AFTER_MS);
      else if (why) refused.add(path);
      const commands = await commandsFor(project, clip!);
      if (timer && editor.get().clip === clip) for (const command of commands) editor.amend(command);
    }
    return () => {
      clearTimeout(timer);
      timer = undefined;
    };
  }, [clip, commandsFor]);
}
