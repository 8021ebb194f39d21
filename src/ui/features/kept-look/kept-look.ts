// The look that the user has saved as the default for new clips.
import type { KeptLook } from '#projects/keep-rules.ts';
import { cleanDesign } from '#shared/project/checks/design-normalize.ts';
import { type Template, templateFromDesign } from '#shared/project/looks/templates.ts';
import type { Design } from '#shared/project/project-types.ts';
import type { NewClipStep } from '#ui/places/steps.ts';

const NAMES = { id: 'kept-look', name: '' };

/** Removes the title's words and the picture section chosen for this video. */
export function keepableLook(design: Design): KeptLook {
  const whole = templateFromDesign(design, NAMES, { keepAssets: true }).design;
  const { title, videoZoom, videoAlignX, videoAlignY, dualFrame, ...look } = whole;
  if (!title) return look;
  const { line1, line2, line3, ...titleLook } = title;
  return { ...look, title: titleLook };
}

export const designOfKept = (look: KeptLook): Design => cleanDesign(look) ?? {};

export const templateOfKept = (look: KeptLook): Template => ({
  ...NAMES,
  builtIn: false,
  design: designOfKept(look),
});

/**
 * A template chosen together with the clips has priority. If the default look can't be read, clips are made without it.
 */
export const keptLookStep: NewClipStep = {
  async commands({ clipIds }, flow) {
    const kept = flow.look ? null : await qxDesktop!.shorts.keep.get().catch(() => null);
    if (!kept?.ok || !kept.look) return [];
    const template = templateOfKept(kept.look);
    return clipIds.map((clipId) => ({ type: 'apply-template', clipId, template }));
  },
};
