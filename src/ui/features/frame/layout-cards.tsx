import { useLayoutEffect, useMemo, useRef } from 'react';
import { normalizeSegmentLayout } from '#geometry/aspects.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { type Design, LAYOUTS, type Layout, type Segment } from '#shared/project/project-types.ts';
import { openClipId, setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { FRAME_TEXTS, LAYOUT_NAMES } from '#ui/editor/looks/ko-looks.ts';
import { LookGrid } from '#ui/editor/looks/look-grid.tsx';
import { useChangesCut } from '#ui/editor/project/cut-scope.ts';
import { editor, useClip } from '#ui/editor/project/editor-store.ts';
import { sceneOf } from '#ui/features/stage/picture/cut-scene.ts';
import { createPlanPainter } from '#ui/features/stage/picture/draw-plan.ts';
import { Scope } from './controls.tsx';

const CARDS = LAYOUTS.map((id) => ({ id, name: LAYOUT_NAMES[id] }));
const PICTURE_WIDTH = 144;

const painter = createPlanPainter(() => {});

interface LayoutPictureProps {
  layout: Layout;
  picture: HTMLCanvasElement;
  cut: Segment | undefined;
}

function LayoutPicture({ layout, picture, cut }: LayoutPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const design = useDesign();
  useLayoutEffect(() => {
    const scene = cut
      ? sceneOf(design, picture, PICTURE_WIDTH, { ...cut, layout })
      : sceneOf(layoutDesign(design, layout), picture, PICTURE_WIDTH);
    if (!scene) return;
    const { x, y } = geometryFor(design.aspect).playRes;
    const target = canvas.current!;
    target.width = PICTURE_WIDTH;
    target.height = Math.round((PICTURE_WIDTH * y) / x);
    painter.draw(target.getContext('2d')!, picture, scene);
  }, [design, layout, picture, cut]);
  return <canvas ref={canvas} />;
}

/** Changes the layout and removes a blurred background, which is a layout of its own. */
function layoutDesign(design: Design, layout: Layout): Design {
  const { background, ...rest } = design;
  return { ...rest, layout, ...(background && background.kind !== 'blur' && { background }) };
}

interface LayoutCardsProps {
  picture: HTMLCanvasElement | undefined;
  /** The cut that may have its own layout. Without one, the clip's layout is chosen. */
  cut?: Segment;
}

export function LayoutCards({ picture, cut }: LayoutCardsProps) {
  const { layout = 'blur-background', aspect, background } = useDesign();
  const { x, y } = useMemo(() => geometryFor(aspect).playRes, [aspect]);
  const clip = useClip();
  const cutCount = clip.segments.length;
  const own = cut?.layout && normalizeSegmentLayout(layout, cut.layout).layout;
  const isOwn = useChangesCut(clip, 'layout', Boolean(own)) && cut !== undefined;
  const setOwn = (next: Layout | null) =>
    editor.dispatch({
      type: 'set-segment-layout',
      clipId: openClipId(),
      segmentId: cut!.id,
      layout: next,
    });
  return (
    <>
      {cut && (own || cutCount > 1) && <Scope setting="layout" isOwn={isOwn} onClip={() => setOwn(null)} />}
      <LookGrid
        label={FRAME_TEXTS.layouts}
        cards={isOwn ? CARDS.filter(({ id }) => normalizeSegmentLayout(layout, id).layout) : CARDS}
        activeId={own || layout}
        aspect={x / y}
        columns={x > y ? 3 : 5}
        picture={(id) =>
          picture &&
          cutCount > 0 && <LayoutPicture layout={id} picture={picture} cut={isOwn ? cut : undefined} />
        }
        onPick={(id) =>
          isOwn
            ? setOwn(id)
            : setDesign({ layout: id, ...(background?.kind === 'blur' && { background: null }) })
        }
      />
    </>
  );
}
