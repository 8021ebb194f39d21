import { Plus, Search } from 'lucide-react';
import type { Template } from '#shared/project/looks/templates.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { templateMenuItems } from '../cards/menu-items.ts';
import { NameField } from '../cards/name-field.tsx';
import { ListState, TemplateCards } from '../cards/template-cards.tsx';
import { CATEGORY, MENU, MINE, PAGE } from '../ko-templates.ts';
import {
  categories,
  categoryMenuItems,
  MAX_CATEGORY_NAME,
  onCategoryPick,
  submitCategoryName,
} from './categories.ts';
import styles from './page.module.css';

export function Filters({ search, onSearch }: { search: string; onSearch(text: string): void }) {
  const { names, filter, naming } = useStore(categories, (state) => state);
  return (
    <div className={styles.filters}>
      <TextField
        label={PAGE.search}
        placeholder={PAGE.search}
        icon={<Search size={15} />}
        value={search}
        onChange={onSearch}
      />
      {[null, ...names].map((name) => (
        <Button
          key={name ?? ''}
          kind="quiet"
          pressed={name === filter}
          onClick={() => categories.set({ filter: name })}
        >
          {name ?? CATEGORY.all}
        </Button>
      ))}
      {naming === null ? (
        <Button kind="quiet" icon={<Plus size={15} />} onClick={() => categories.set({ naming: '' })}>
          {CATEGORY.add}
        </Button>
      ) : (
        <NameField
          key={`name:${naming}`}
          label={CATEGORY.name}
          name={naming}
          maxLength={MAX_CATEGORY_NAME}
          onEnd={(typed) => (typed === null ? categories.set({ naming: null }) : submitCategoryName(typed))}
        />
      )}
    </div>
  );
}

interface TemplateListProps {
  all: readonly Template[];
  shown: readonly Template[];
  activeId: string;
  whyNoEdit: string | null;
  onPick(template: Template): void;
  onEdit(template: Template): void;
}

export function TemplateList({ all, shown, activeId, whyNoEdit, onPick, onEdit }: TemplateListProps) {
  const sorted = useStore(categories, (state) => state);
  if (shown.length === 0) return <PanelState kind="empty" title={PAGE.nothing} text={PAGE.nothingNext} />;
  const menuOf = (template: Template) => [
    { id: 'edit', label: MENU.edit, why: whyNoEdit },
    ...templateMenuItems(template),
    ...categoryMenuItems(sorted, template.id),
  ];
  const ids = all.map(({ id }) => id);
  const onMenuPick = (template: Template, action: string) =>
    action === 'edit' ? onEdit(template) : onCategoryPick(template.id, action, ids);
  return [false, true].map((builtIn) => {
    const list = shown.filter((template) => template.builtIn === builtIn);
    const label = builtIn ? PAGE.builtIn : MINE.title;
    if (list.length === 0 && shown.length < all.length) return null;
    return (
      <section key={label} className={styles.group}>
        <h3>{label}</h3>
        {!builtIn && <ListState />}
        {list.length > 0 && (
          <TemplateCards
            label={label}
            list={list}
            activeId={activeId}
            minWidth={112}
            onPick={onPick}
            menuOf={menuOf}
            onMenuPick={onMenuPick}
          />
        )}
      </section>
    );
  });
}
