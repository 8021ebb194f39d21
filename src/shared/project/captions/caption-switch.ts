import type { Patch } from '../edit-commands.ts';
import type { Design } from '../project-types.ts';

/**
 * Shows or hides a clip's captions. While they are hidden their style is stored, so that showing them brings it back.
 */
export function captionSwitchPatch(
  { captionStyle = 'outline', hiddenCaptionStyle }: Design,
  isOn: boolean,
): Patch<Design> {
  if (isOn === (captionStyle !== 'none')) return {};
  return isOn
    ? { captionStyle: hiddenCaptionStyle ?? 'outline', hiddenCaptionStyle: null }
    : { captionStyle: 'none', hiddenCaptionStyle: captionStyle };
}
