import { useLayoutEffect, useMemo, useRef } from 'react';
import { geometryFor } from '#geometry/render-geometry.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { type Design, LAYOUTS, type Layout, type Segment } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { Size } from '#shared/render/render-types.ts';
import { editor, useEditor } from '#ui/editor/editor-store.ts';
import { setDesign, useDesign } from '#ui/features/looks/edit-look.ts';
import { FRAME_TEXTS, LAYOUT_NAMES } from '#ui/features/looks/ko-looks.ts';
import { LookGrid } from '#ui/features/looks/look-grid.tsx';
import { createPlanPainter } from '#ui/features/stage/draw-plan.ts';
import { type StageScene, stageSceneAt } from '#ui/features/stage/live-stage.ts';

const CARDS = LAYOUTS.map((id) => ({ id, name: LAYOUT_NAMES[id] }));
const PICTURE_WIDTH = 144;
const ONE_CUT = { ids: ['cut'], spans: [], durationSeconds: 0, playbackSpeed: 1 };

/** What of the clip decides how a cut stands in the frame. Without one it is the first, in the clip's layout. */
function framingPayload(design: Design, shown?: Segment): RenderPayload | null {
  const { project, clip } = editor.get();
  const cut = shown ?? clip?.segments[0];
  if (!clip || !cut) return null;
  // Without its track a crop that glides stands at the face's usual place.
  const segments = [{ ...cut, layout: shown?.layout, id: 'cut', captions: [], faceTrack: undefined }];
  return buildPayload({ ...project, clips: [{ ...clip, design, segments }] }, clip.id);
}

/** How a picture of the source would stand in the frame with another layout. */
export function sceneOf(design: Design, picture: Size, width: number, cut?: Segment): StageScene | null {
  const payload = framingPayload(design, cut);
  if (!payload) return null;
  const { playRes } = geometryFor(design.aspect);
  const frame = { width, height: Math.round((width * playRes.y) / playRes.x) };
  return stageSceneAt(payload, ONE_CUT, 0, picture, frame);
}

const painter = createPlanPainter(() => {});

function LayoutPicture({ layout, picture }: { layout: Layout; picture: HTMLCanvasElement }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const design = useDesign();
  useLayoutEffect(() => {
    const scene = sceneOf(layoutDesign(design, layout), picture, PICTURE_WIDTH);
    if (!scene) return;
    const { x, y } = geometryFor(design.aspect).playRes;
    const target = canvas.current!;
    target.width = PICTURE_WIDTH;
    target.height = Math.round((PICTURE_WIDTH * y) / x);
    painter.draw(target.getContext('2d')!, picture, scene);
  }, [design, layout, picture]);
  return <canvas ref={canvas} />;
}

/** A blurred ground is a layout of its own, so it must not stay behind when the layout changes. */
function layoutDesign(design: Design, layout: Layout): Design {
  const { background, ...rest } = design;
  return { ...rest, layout, ...(background && background.kind !== 'blur' && { background }) };
}

/** The layouts, each with the user's own picture in it. */
export function LayoutCards({ picture }: { picture: HTMLCanvasElement | undefined }) {
  const { layout = 'blur-background', aspect, background } = useDesign();
  const { x, y } = useMemo(() => geometryFor(aspect).playRes, [aspect]);
  const hasCuts = useEditor(({ clip }) => (clip?.segments.length ?? 0) > 0);
  return (
    <LookGrid
      label={FRAME_TEXTS.layouts}
      cards={CARDS}
      activeId={layout}
      aspect={x / y}
      columns={x > y ? 3 : 5}
      picture={(id) => picture && hasCuts && <LayoutPicture layout={id} picture={picture} />}
      onPick={(id) => setDesign({ layout: id, ...(background?.kind === 'blur' && { background: null }) })}
    />
  );
}
