import { type FaceInOutput, faceInOutput } from '#editing/layers/name-tags.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import type { Clip, PersonSeed, Project, Segment } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { sceneOf } from './cut-scene.ts';
import { shownSize, turnedRect } from './live-stage.ts';

/** Width over height of a head with its hair. */
const HEAD_ASPECT = 0.8;

/** Where the film shows a face of a clip's cut. Faces are stored as the source is, before turn and mirror. */
export function faceOnFrame(
  clip: Clip,
  cut: Segment | undefined,
  face: PersonSeed,
  project = editor.get().project,
): FaceInOutput | null {
  const { source } = project;
  const scene = source && sceneOf(clip.design, source, 1080, cut, { project, clip });
  if (!scene) return null;
  const { plan, natural, turn, mirrored } = scene;
  const shown = shownSize(natural, turn);
  const { x, y } = turnedRect({ x: face.cx, y: face.cy, w: 0, h: 0 }, turn, { width: 1, height: 1 });
  const turned = { cx: mirrored ? 1 - x : x, cy: y, h: (face.h * natural.height) / shown.height };
  return faceInOutput(turned, plan, shown, plan.frame);
}

/** The whole head, in shares of the film's frame. */
export function headOnFrame(clip: Clip, cut: Segment, face: PersonSeed, project?: Project): Box | null {
  const shown = faceOnFrame(clip, cut, face, project);
  if (!shown) return null;
  const { playRes } = geometryFor(clip.design.aspect);
  const h = shown.chin - shown.top;
  const w = (HEAD_ASPECT * h * playRes.y) / playRes.x;
  return { x: shown.cx - w / 2, y: shown.top, w, h };
}
