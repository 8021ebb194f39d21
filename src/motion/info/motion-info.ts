/** Draws name tags, lower thirds, cards, social prompts, notices and players. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import { chat } from './chat.ts';
import { ICON_CARDS } from './icon-cards.ts';
import { LIST_CARDS } from './list-cards.ts';
import { LOWER_THIRDS } from './lower-thirds.ts';
import { MEDIA } from './media.ts';
import { NAME_TAGS } from './name-tags.ts';
import { NOTE_CARDS } from './note-cards.ts';
import { NOTICES } from './notices.ts';
import { POST_CARDS } from './post-cards.ts';
import { SHEET_CARDS } from './sheet-cards.ts';
import { SOCIAL_ACTIONS } from './social-actions.ts';

const DRAW: Readonly<Record<string, Drawing>> = {
  ...NAME_TAGS,
  ...LOWER_THIRDS,
  ...LIST_CARDS,
  ...ICON_CARDS,
  ...NOTE_CARDS,
  ...SOCIAL_ACTIONS,
  chat,
  ...POST_CARDS,
  ...NOTICES,
  ...MEDIA,
  ...SHEET_CARDS,
};

export const draws = (template: string) => Object.hasOwn(DRAW, template);

export function draw(template: string, kit: MotionKit): void {
  DRAW[template]?.(kit);
}
