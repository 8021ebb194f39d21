import { type FaceInOutput, faceInOutput } from '#editing/layers/name-tags.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { Clip, PersonSeed, Project, Segment } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { sceneOf } from './cut-scene.ts';
import { shownSize, turnedRect } from './stage-plan.ts';

/**
 * In heights of the box around a face, in whose middle the detected face lies: the width of the head, how far the hair
 * rises above the box, and how far the chin ends above its lower edge.
 */
const HEAD = { width: 0.8, hair: 0.2, neck: 0.04 };

function sceneIn(clip: Clip, cut: Segment | undefined, project: Project) {
  const { source } = project;
  return source ? sceneOf(clip.design, source, 1080, cut, { project, clip }) : null;
}

/** Where a cut shows the video, in shares of the frame. */
export function pictureAreas(clip: Clip, cut: Segment, project: Project): Box[] {
  const { parts = [], frame } = sceneIn(clip, cut, project)?.plan ?? {};
  return parts.map(({ dest: { x, y, w, h } }) => ({
    x: x / frame!.width,
    y: y / frame!.height,
    w: w / frame!.width,
    h: h / frame!.height,
  }));
}

function shownFace(clip: Clip, cut: Segment | undefined, face: PersonSeed, project: Project) {
  const scene = sceneIn(clip, cut, project);
  if (!scene) return null;
  const { plan, natural, turn, mirrored } = scene;
  const shown = shownSize(natural, turn);
  const { x, y } = turnedRect({ x: face.cx, y: face.cy, w: 0, h: 0 }, turn, { width: 1, height: 1 });
  const turned = { cx: mirrored ? 1 - x : x, cy: y, h: (face.h * natural.height) / shown.height };
  return { plan, face: faceInOutput(turned, plan, shown, plan.frame) };
}

/**
 * Returns where a face of the open clip's cut appears in the frame. Faces are stored in the source's coordinates,
 * before rotation and mirroring.
 */
export const faceOnFrame = (clip: Clip, cut: Segment | undefined, face: PersonSeed): FaceInOutput | null =>
  shownFace(clip, cut, face, editor.get().project)?.face ?? null;

/** Returns the visible part of the whole head, in shares of the frame. A square layout may cut off the hair. */
export function headOnFrame(clip: Clip, cut: Segment, face: PersonSeed, project: Project): Box | null {
  const shown = shownFace(clip, cut, face, project);
  if (!shown?.face) return null;
  const { plan, face: head } = shown;
  const { width, height } = plan.frame;
  const [px, py] = [head.cx * width, head.cy * height];
  const shows = ({ dest: { x, y, w, h } }: (typeof plan.parts)[number]) =>
    px >= x && px <= x + w && py >= y && py <= y + h;
  const picture = plan.parts.findLast(shows)?.dest ?? { x: 0, y: 0, w: width, h: height };
  const box = head.chin - head.top;
  const half = (HEAD.width * box * height) / 2;
  const acrossOf = (at: number) => clamp(at, picture.x, picture.x + picture.w) / width;
  const downOf = (at: number) => clamp(at * height, picture.y, picture.y + picture.h) / height;
  const [x, y] = [acrossOf(px - half), downOf(head.top - HEAD.hair * box)];
  return { x, y, w: acrossOf(px + half) - x, h: downOf(head.chin - HEAD.neck * box) - y };
}

/** The part of a head from its eyes to its chin, without ears and hair. */
export const faceInHead = ({ x, y, w, h }: Box): Box => ({
  x: x + 0.15 * w,
  y: y + 0.43 * h,
  w: 0.7 * w,
  h: 0.57 * h,
});
