import { placeLayoutResult } from '#editing/place/place-layouts.ts';
import { productLayout, spanFocusCommands } from '#editing/place/product-layout.ts';
import { DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import { positiveOr } from '#shared/numbers.ts';
import { newId } from '#shared/project/project-types.ts';
import { facesAtSamples } from '#vision/track/face-track.ts';
import { FACE_TEXTS } from '../ko-frame.ts';
import { clipAfter, setDesign, shapeOf, spanOf } from './clip-edits.ts';
import type { FaceSearch } from './face-search.ts';
import type { PlaceWork } from './place-work.ts';

/** Finds the faces first, because a moving head could be mistaken for the product. */
export async function findProduct(work: PlaceWork, { trackFaces }: FaceSearch): Promise<void> {
  const { editor, finders, openClip, subjectNow, tell, frame, ask } = work;
  const since = openClip();
  const { segments } = since;
  if (segments.length === 0) return;
  const at = subjectNow();
  const { clipId, ...video } = at;
  const { project } = editor.get();
  const run = await trackFaces(segments, { follow: segments.find((cut) => cut.followPick)?.followPick });
  if (!run) return;
  const tracked = clipAfter(project, clipId, run.commands).segments.filter((cut) => !cut.faceAngle);
  const face = tracked.find((cut) => cut.face)?.face;
  const faceRows = tracked.flatMap(facesAtSamples);
  const { width = 0, height = 0 } = project.source ?? {};
  const aspect = positiveOr(width / height, face?.aspect ?? DEFAULT_SOURCE_ASPECT);
  const found = await ask('product', () =>
    finders().product.find({ ...video, ...spanOf(segments), faceRows, aspect }),
  );
  if (!found.ok) return tell(at, FACE_TEXTS.productFailed);

  await frame(at, since, (_, latest) => {
    const clip = clipAfter(latest, clipId, run.commands);
    const shape = { ...shapeOf(clip), crop: clip.design.sourceCrop };
    const product = productLayout({ ...shape, found, face, sourceAspect: aspect });
    const { design, note } = placeLayoutResult('product', { ...shape, anyFace: Boolean(face), product });
    const focuses = spanFocusCommands(clip, product.spans, newId, product.places);
    return { commands: [...run.commands, setDesign(clipId, design), ...focuses], note: run.note ?? note };
  });
}
