// The look that the user has saved as the default for new clips.
import type { KeptLook } from '#projects/keep-rules.ts';
import { cleanDesign } from '#shared/project/checks/design-normalize.ts';
import { type Template, templateFromDesign, without } from '#shared/project/looks/templates.ts';
import { withTitleHome } from '#shared/project/looks/text-home.ts';
import { type Design, TITLE_LINES } from '#shared/project/project-types.ts';
import type { NewClipStep } from '#ui/places/steps.ts';

const NAMES = { id: 'kept-look', name: '' };

/** What was chosen for this video: the visible section of its picture, and how loud its own sound is. */
const VIDEO_KEYS = [
  'videoZoom',
  'videoAlignX',
  'videoAlignY',
  'dualFrame',
  'sourceVolume',
  'removeMusic',
  'musicLevel',
] as const satisfies (keyof Design)[];

/** Removes the title's words and what was chosen for this video. */
export function keepableLook(design: Design): KeptLook {
  const look = without(templateFromDesign(design, NAMES, { keepAssets: true }).design, VIDEO_KEYS);
  const title = look.title && without(look.title, TITLE_LINES);
  // A look fills the frame while there are two. In the next clip, that would cut off the picture.
  if (design.dualFrame && look.layout === 'top-gradient') {
    const layout = 'blur-background';
    return {
      ...look,
      layout,
      ...(title && { title: withTitleHome(title, { layout: look.layout }, { layout }) }),
    };
  }
  return title ? { ...look, title } : look;
}

export const designOfKept = (look: KeptLook): Design => cleanDesign(look) ?? {};

export const templateOfKept = (look: KeptLook): Template => ({
  ...NAMES,
  builtIn: false,
  design: designOfKept(look),
});

/** If the default look can't be read, clips are made without it. */
export const keptLookStep: NewClipStep = {
  async commands({ clipIds }) {
    const kept = await qxDesktop!.shorts.keep.get().catch(() => null);
    if (!kept?.ok || !kept.look) return [];
    const template = templateOfKept(kept.look);
    return clipIds.map((clipId) => ({ type: 'apply-template', clipId, template }));
  },
};
