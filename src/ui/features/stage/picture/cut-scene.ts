import { geometryFor } from '#geometry/render-geometry.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Design, Segment } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { Size } from '#shared/render/render-types.ts';
import { type EditorState, editor } from '#ui/editor/project/editor-store.ts';
import { type StageScene, stageSceneAt } from './stage-plan.ts';

const ONE_CUT = { ids: ['cut'], spans: [], durationSeconds: 0, playbackSpeed: 1 };

type Shown = Pick<EditorState, 'project' | 'clip'>;

/**
 * Builds the export data that determines a cut's place in the frame. Without `shown`, the first cut and the clip's
 * layout are used.
 */
function framingPayload({ project, clip }: Shown, design: Design, shown?: Segment): RenderPayload | null {
  const cut = shown ?? clip?.segments[0];
  if (!clip || !cut) return null;
  // Without face tracking data, a moving crop stays at the face's usual position.
  const segments = [{ ...cut, layout: shown?.layout, id: 'cut', captions: [], faceTrack: undefined }];
  return buildPayload({ ...project, clips: [{ ...clip, design, segments }] }, clip.id);
}

/** Computes how a picture of the source would look in another layout. `of` is the open clip or another one. */
export function sceneOf(
  design: Design,
  picture: Size,
  width: number,
  cut?: Segment,
  of: Shown = editor.get(),
): StageScene | null {
  const payload = framingPayload(of, design, cut);
  if (!payload) return null;
  const { playRes } = geometryFor(design.aspect);
  const frame = { width, height: Math.round((width * playRes.y) / playRes.x) };
  return stageSceneAt(payload, ONE_CUT, 0, picture, frame);
}
