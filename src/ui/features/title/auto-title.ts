// Keeps automatically placed titles off faces, in the open clip and in every clip before its export.
import { useEffect } from 'react';
import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { firstCuts, knownHeads, lookForFaces } from '#ui/features/stage/picture/known-faces.ts';
import type { RenderStep } from '#ui/places/steps.ts';
import { freeTitleSpot } from './auto-title-place.ts';

/** Milliseconds after an edit before the title is placed again. */
const REST_MS = 700;
const AGAIN_AFTER_MS = 10_000;
/** How long an export waits for the title's place, in milliseconds. */
const FILM_WAIT_MS = 30_000;

export const textRectsOf = async (payload: RenderPayload) =>
  (await qxDesktop!.shorts.stage.captions(payload)).textRects;

/** Returns no commands when the title is in the right place, or when the user has placed it. */
async function placeCommands(project: Project, clip: Clip): Promise<EditCommand[]> {
  if (!clip.autoTitle) return [];
  const faces = knownHeads(project, clip, firstCuts(clip));
  const spot = await freeTitleSpot(project, clip, faces, textRectsOf).catch(() => null);
  return !spot || same(spot, clip.autoTitle) ? [] : [{ type: 'set-auto-title', clipId: clip.id, spot }];
}

export const placeTitles: RenderStep = async ({ project, clipIds }) => {
  const measured: EditCommand[] = [];
  for (const clip of project.clips) {
    if (!clipIds.includes(clip.id) || !clip.autoTitle || !clip.design.title) continue;
    await lookForFaces(project, clip, FILM_WAIT_MS);
    measured.push(...(await placeCommands(project, clip)));
  }
  return { measured };
};

/** Sources in which faces can't be detected. */
const refused = new Set<string>();

/** Renders nothing. New elements also use the faces found here. */
export function AutoTitle() {
  const clip = useEditor((state) => state.clip);
  useEffect(() => {
    let timer = clip ? setTimeout(settle, REST_MS) : undefined;
    async function settle() {
      const { project } = editor.get();
      const path = project.source?.path ?? '';
      const why = refused.has(path) ? null : await lookForFaces(project, clip!);
      if (!timer) return;
      if (why === 'busy') timer = setTimeout(settle, AGAIN_AFTER_MS);
      else if (why) refused.add(path);
      const commands = await placeCommands(project, clip!);
      if (timer && editor.get().clip === clip) for (const command of commands) editor.amend(command);
    }
    return () => {
      clearTimeout(timer);
      timer = undefined;
    };
  }, [clip]);
  return null;
}
