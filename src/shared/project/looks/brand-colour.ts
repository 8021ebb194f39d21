import { same } from '../checks/fields.ts';
import type { Clip, Design } from '../project-types.ts';
import { applyTemplate, BUILT_IN_TEMPLATES, only, without } from './templates.ts';

/**
 * Applies a new brand colour. When the clip still looks exactly like a built-in template, that template is applied
 * again in the new colour. `keep` names design fields that don't change.
 */
export function reapplyBuiltInTemplate(
  before: Clip,
  after: Clip,
  keep: readonly (keyof Design)[] = [],
): Clip {
  if (before.design.brand?.color === after.design.brand?.color) return after;
  const template = BUILT_IN_TEMPLATES.find(
    (template) => template.brandSpots && same(applyTemplate(before, template), before),
  );
  if (!template) return after;
  const applied = applyTemplate(after, template);
  return { ...applied, design: { ...without(applied.design, keep), ...only(after.design, keep) } };
}
