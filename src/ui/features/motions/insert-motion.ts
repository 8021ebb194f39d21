import { geometryFor } from '#geometry/render-geometry.ts';
import { chatCardSize, sizeOnFrame } from '#motion/card-sizes.ts';
import { normalizeMotionTheme } from '#motion/catalogue.ts';
import { motionDefaultPlace } from '#motion/default-place.ts';
import { usualSeconds } from '#motion/entrance.ts';
import { motionBoxOf } from '#motion/motion-box.ts';
import { drawPlainly } from '#motion/motion-size.ts';
import { sampleLines } from '#motion/row.ts';
import { motionRow } from '#motion/rows.ts';
import { roundTo } from '#shared/numbers.ts';
import type { LayerMeasures } from '#shared/project/layers/layer-kinds.ts';
import type { Aspect, MotionLayer } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { insertLayer } from '#ui/features/elements/insert-layers.ts';

/** The size of an animation, relative to its place. */
export function motionMeasures(
  motion: Omit<MotionLayer, 'id' | 'kind' | 'from' | 'to'>,
  aspect: Aspect | undefined,
): LayerMeasures {
  const { playRes } = geometryFor(aspect);
  const box = motionBoxOf(drawPlainly(motion, playRes).events, playRes);
  return { text: box && { offsetX: box.x - motion.x, offsetY: box.y - motion.y, w: box.w, h: box.h } };
}

export function insertMotion(template: string): void {
  const lines = sampleLines(motionRow(template)!);
  const seconds = usualSeconds({ template, lines });
  const aspect = editor.get().clip?.design.aspect;
  const { x, y: usual } = motionDefaultPlace(template);
  // A chat isn't shrunk to fit the frame, so it is placed high enough.
  const chat = template === 'chat' && sizeOnFrame(chatCardSize(lines), geometryFor(aspect).renderSize);
  const y = chat ? roundTo(Math.min(usual, 1 - chat.height), 3) : usual;
  const motion = { template, theme: normalizeMotionTheme(null), x, y, lines };
  const measures = motionMeasures(motion, aspect);
  insertLayer((base) => ({ ...base, kind: 'motion', ...motion }), { seconds, ...measures });
}
