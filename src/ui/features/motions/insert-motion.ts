import { geometryFor } from '#geometry/render-geometry.ts';
import { chatCardSize, sizeOnFrame } from '#motion/card-sizes.ts';
import { normalizeMotionTheme } from '#motion/catalogue.ts';
import { motionDefaultPlace, motionDefaultSeconds } from '#motion/default-place.ts';
import { entranceOf } from '#motion/entrance.ts';
import { sampleLines } from '#motion/row.ts';
import { motionRow } from '#motion/rows.ts';
import { roundTo } from '#shared/numbers.ts';
import { NEW_LAYER_SECONDS } from '#shared/project/editor-limits.ts';
import { insertLayer } from '#ui/features/elements/insert-layers.ts';

/** Adds a template with its samples, as its card shows it. */
export function insertMotion(template: string): void {
  const lines = sampleLines(motionRow(template)!);
  const seconds = motionDefaultSeconds(template, entranceOf({ template, lines }, NEW_LAYER_SECONDS));
  insertLayer(
    (base, { design }) => {
      const { x, y } = motionDefaultPlace(template);
      // Nothing fits a chat into the frame, so it begins high enough.
      const chat =
        template === 'chat' && sizeOnFrame(chatCardSize(lines), geometryFor(design.aspect).renderSize);
      const top = chat ? roundTo(Math.min(y, 1 - chat.height), 3) : y;
      return { ...base, kind: 'motion', template, theme: normalizeMotionTheme(null), x, y: top, lines };
    },
    { seconds },
  );
}
