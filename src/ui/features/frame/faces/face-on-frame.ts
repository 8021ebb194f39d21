import { type FaceInOutput, faceInOutput } from '#editing/layers/name-tags.ts';
import type { Clip, PersonSeed, Segment } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { shownSize, turnedRect } from '#ui/features/stage/live-stage.ts';
import { sceneOf } from '../layout-cards.tsx';

/** Where the film shows a face of the open clip's cut. Faces are stored as the source is, before turn and mirror. */
export function faceOnFrame(
  { design }: Clip,
  cut: Segment | undefined,
  face: PersonSeed,
): FaceInOutput | null {
  const { source } = editor.get().project;
  const scene = source && sceneOf(design, source, 1080, cut);
  if (!scene) return null;
  const { plan, natural, turn, mirrored } = scene;
  const shown = shownSize(natural, turn);
  const { x, y } = turnedRect({ x: face.cx, y: face.cy, w: 0, h: 0 }, turn, { width: 1, height: 1 });
  const turned = { cx: mirrored ? 1 - x : x, cy: y, h: (face.h * natural.height) / shown.height };
  return faceInOutput(turned, plan, shown, plan.frame);
}
