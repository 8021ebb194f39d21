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
import { editor } from '#ui/editor/project/editor-store.ts';
import { insertLayer } from '#ui/features/elements/insert-layers.ts';

export function insertMotion(template: string): void {
  const lines = sampleLines(motionRow(template)!);
  const seconds = usualSeconds({ template, lines });
  const { renderSize, playRes } = geometryFor(editor.get().clip?.design.aspect);
  const { x, y: usual } = motionDefaultPlace(template);
  // A chat isn't shrunk to fit the frame, so it is placed high enough.
  const chat = template === 'chat' && sizeOnFrame(chatCardSize(lines), renderSize);
  const y = chat ? roundTo(Math.min(usual, 1 - chat.height), 3) : usual;
  const motion = { template, theme: normalizeMotionTheme(null), x, y, lines };
  const box = motionBoxOf(drawPlainly(motion, playRes).events, playRes);
  insertLayer((base) => ({ ...base, kind: 'motion', ...motion }), {
    seconds,
    text: box && { offsetX: box.x - x, offsetY: box.y - y, w: box.w, h: box.h },
  });
}
