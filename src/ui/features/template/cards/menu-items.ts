import type { Template } from '#shared/project/looks/templates.ts';
import { MENU } from '../ko-templates.ts';
import { templates, whyNoRoom } from '../template-store.ts';

export interface TemplateMenuItem {
  id: string;
  label: string;
  why?: string | null;
  hint?: string;
  checked?: boolean;
  /** Items of different groups are separated by a line. */
  group?: string;
  /** Needs a second press, because it can't be undone. */
  asksTwice?: true;
  /** The menu stays open, because the item changes the menu itself. */
  staysOpen?: true;
}

/** `current` is whether the open clip has the template's look; undefined when no clip is open. */
export function templateMenuItems({ id, builtIn }: Template, current?: boolean): TemplateMenuItem[] {
  const { mine, defaultId } = templates.get();
  const why = builtIn ? MENU.builtIn : null;
  const items: TemplateMenuItem[] = [
    { id: 'default', label: id === defaultId ? MENU.unsetDefault : MENU.makeDefault, hint: MENU.defaultHint },
    { id: 'overwrite', label: MENU.overwrite, why: current ? MENU.sameLook : why, asksTwice: true },
    { id: 'rename', label: MENU.rename, why },
    { id: 'duplicate', label: MENU.duplicate, why: whyNoRoom(mine) },
    { id: 'remove', label: MENU.remove, why, asksTwice: true },
  ];
  return items.filter((item) => item.id !== 'overwrite' || current !== undefined);
}
