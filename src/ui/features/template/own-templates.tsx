import { Plus } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { same } from '#shared/project/checks/fields.ts';
import { MAX_TEMPLATE_NAME } from '#shared/project/looks/template-check.ts';
import type { Template } from '#shared/project/looks/templates.ts';
import { LOOK_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { designOfKept, keepableLook } from '#ui/features/kept-look/kept-look.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Switch, TextField } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { applyTemplateById } from './apply-template.ts';
import { templateMenuItems } from './cards/menu-items.ts';
import { ListState, TemplateCards } from './cards/template-cards.tsx';
import { MENU, MINE, PART_NAMES, SAVE } from './ko-templates.ts';
import styles from './template.module.css';
import type { TemplatePart } from './template-parts.ts';
import {
  overwriteTemplate,
  ownDesignOf,
  saveDesignAsTemplate,
  templates,
  uniqueName,
  whyNoRoom,
} from './template-store.ts';

/** How many templates are shown at first, so that the built-in ones stay within reach. */
const FIRST = 6;
const PART_ITEMS = Object.entries(PART_NAMES).map(([id, name]) => ({
  id,
  label: MENU.part(name),
  group: 'parts',
}));

const openLook = () => designOfKept(keepableLook(editor.get().clip!.design));

export function OwnTemplates({ activeId, allClips }: { activeId: string | undefined; allClips: boolean }) {
  const { mine, fault, keptLook, defaultId } = useStore(templates, (state) => state);
  const [isNaming, setNaming] = useState(false);
  const [showsAll, setShowsAll] = useState(false);
  const list = mine ?? [];
  const onMenuPick = (template: Template, id: string) =>
    id === 'overwrite'
      ? overwriteTemplate(template, openLook())
      : applyTemplateById(template.id, { allClips, part: id as TemplatePart });
  return (
    <PanelSection
      title={MINE.title}
      aside={
        !isNaming && (
          <Button
            className={styles.save}
            icon={<Plus size={15} />}
            title={MINE.empty}
            off={whyNoRoom(mine)}
            onClick={() => setNaming(true)}
          >
            {SAVE.open}
          </Button>
        )
      }
    >
      {isNaming && <SaveForm onEnd={() => setNaming(false)} />}
      {(!mine || fault) && <ListState />}
      {list.length > 0 && (
        <TemplateCards
          label={MINE.title}
          list={showsAll ? list : list.slice(0, FIRST)}
          activeId={activeId}
          minWidth={86}
          applies
          onPick={({ id }) => applyTemplateById(id, { allClips })}
          menuOf={(template) => [
            ...PART_ITEMS,
            ...templateMenuItems(template, same(template.design, ownDesignOf(openLook()))),
          ]}
          onMenuPick={onMenuPick}
        />
      )}
      {list.length > FIRST && (
        <Button kind="quiet" onClick={() => setShowsAll(!showsAll)}>
          {showsAll ? LOOK_TEXTS.less : LOOK_TEXTS.more(list.length - FIRST)}
        </Button>
      )}
      {keptLook && !defaultId && (
        <Button
          kind="quiet"
          off={whyNoRoom(mine)}
          onClick={() => saveDesignAsTemplate(designOfKept(keptLook), '', true)}
        >
          {SAVE.kept}
        </Button>
      )}
    </PanelSection>
  );
}

function SaveForm({ onEnd }: { onEnd(): void }) {
  const [name, setName] = useState('');
  const [asDefault, setAsDefault] = useState(false);
  const { mine, isSaving } = useStore(templates, (state) => state);
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (await saveDesignAsTemplate(openLook(), name, asDefault)) onEnd();
  };
  return (
    <form className={styles.form} onSubmit={submit}>
      <TextField
        label={MINE.name}
        placeholder={uniqueName('', mine ?? [])}
        value={name}
        maxLength={MAX_TEMPLATE_NAME}
        autoFocus
        onChange={setName}
        onKeyDown={(event) => event.key === 'Escape' && onEnd()}
      />
      <FieldRow label={SAVE.asDefault}>
        <Switch label={SAVE.asDefault} on={asDefault} onToggle={setAsDefault} />
      </FieldRow>
      <div className={styles.buttons}>
        <Button kind="quiet" onClick={onEnd}>
          {SAVE.cancel}
        </Button>
        <Button type="submit" busy={isSaving}>
          {SAVE.save}
        </Button>
      </div>
    </form>
  );
}
