// The user's own categories for templates. They exist only on this computer and are unrelated to a template's tag.
import { cleanTemplateName } from '#shared/project/looks/template-check.ts';
import { asRecord } from '#shared/record.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import type { TemplateMenuItem } from '../cards/menu-items.ts';
import { CATEGORY } from '../ko-templates.ts';
import { sayFailure } from '../template-store.ts';

const KEY = 'qx.template-categories';
const SHOWN_IN_MENU = 5;
export const MAX_CATEGORY_NAME = 20;

interface TemplateCategories {
  names: readonly string[];
  /** Maps a template's id to its category. */
  of: ReadonlyMap<string, string>;
}

interface CategoryState extends TemplateCategories {
  /** The category that the list shows. */
  filter: string | null;
  expanded: boolean;
  /** Set while the name field is open: empty for a new category, otherwise the one being renamed. */
  naming: string | null;
}

function readCategories(): TemplateCategories {
  const kept = asRecord(readKept(KEY));
  const names = Array.isArray(kept?.names) ? kept.names.filter((name) => typeof name === 'string') : [];
  const rows = Object.entries(asRecord(kept?.of) ?? {});
  return {
    names,
    of: new Map(rows.filter((row): row is [string, string] => names.some((name) => name === row[1]))),
  };
}

export const categories = createStore<CategoryState>({
  ...readCategories(),
  filter: null,
  expanded: false,
  naming: null,
});

function keep(change: Partial<CategoryState>): void {
  categories.set(change);
  const { names, of } = categories.get();
  writeKept(KEY, { names, of: Object.fromEntries(of) });
}

export function categoryMenuItems(
  { names, of, expanded }: CategoryState,
  templateId: string,
): TemplateMenuItem[] {
  const current = of.get(templateId);
  const shown = expanded ? [...names] : names.slice(0, SHOWN_IN_MENU);
  if (current && !shown.includes(current)) shown[shown.length - 1] = current;
  const items: TemplateMenuItem[] = shown.map((name) => ({
    id: `cat:${name}`,
    label: name,
    checked: name === current,
  }));
  if (names.length > SHOWN_IN_MENU) {
    const label = expanded ? CATEGORY.less : CATEGORY.more(names.length - shown.length);
    items.push({ id: expanded ? 'cat-less' : 'cat-more', label, staysOpen: true });
  }
  if (current) {
    items.push(
      { id: 'cat-rename', label: CATEGORY.rename(current) },
      { id: 'cat-remove', label: CATEGORY.remove(current), asksTwice: true },
    );
  }
  return items.map((item) => ({ ...item, group: 'tag' }));
}

/** The field stays open when a name is rejected. */
export function submitCategoryName(typed: string): void {
  const { names, of, filter, naming: old } = categories.get();
  const name = cleanTemplateName(typed, MAX_CATEGORY_NAME);
  const isTaken = names.some((other) => other !== old && other.toLowerCase() === name.toLowerCase());
  if (!name || isTaken) sayFailure(name ? CATEGORY.duplicate : CATEGORY.empty);
  else if (old) {
    const renamed = <Other>(other: Other) => (other === old ? name : other);
    const moved = new Map([...of].map(([id, category]) => [id, renamed(category)]));
    keep({ names: names.map(renamed), of: moved, filter: renamed(filter), naming: null });
    if (name !== old) editor.say(CATEGORY.renamed(old, name));
  } else {
    keep({ names: [...names, name], filter: name, naming: null });
    editor.say(CATEGORY.added(name));
  }
}

/** `listed` contains the ids of all existing templates. */
export function onCategoryPick(templateId: string, action: string, listed: readonly string[]): void {
  const { names, of, filter } = categories.get();
  const current = of.get(templateId);
  if (action === 'cat-more' || action === 'cat-less') categories.set({ expanded: action === 'cat-more' });
  else if (action === 'cat-rename' && current) categories.set({ naming: current });
  else if (action === 'cat-remove' && current) {
    keep({
      names: names.filter((name) => name !== current),
      of: new Map([...of].filter(([, name]) => name !== current)),
      filter: filter === current ? null : filter,
    });
    editor.say(CATEGORY.removed(current, listed.filter((id) => of.get(id) === current).length));
  } else if (action.startsWith('cat:')) {
    const [name, next] = [action.slice('cat:'.length), new Map(of)];
    if (name === current) next.delete(templateId);
    else next.set(templateId, name);
    keep({ of: next });
  }
}
