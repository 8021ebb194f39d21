import { useMemo, useState } from 'react';
import { same } from '../../../../shared/project/fields.ts';
import { TEMPLATE_TAGS } from '../../../../shared/project/project-types.ts';
import { applyTemplate, BUILT_IN_TEMPLATES } from '../../../../shared/project/templates.ts';
import { TEMPLATE_TEXTS } from '../../../copy/ko-looks.ts';
import { editor } from '../../../state/editor/editor-store.ts';
import { Segmented } from '../../kit/fields.tsx';
import { PanelSection } from '../../kit/panel.tsx';
import { useDesign } from './looks/edit-look.ts';
import { LookGrid } from './looks/look-grid.tsx';
import { TemplatePicture } from './looks/template-picture.tsx';

type Tag = (typeof TEMPLATE_TAGS)[number] | 'all';

const TAGS = (['all', ...TEMPLATE_TAGS] as const).map((value) => ({
  value,
  label: value === 'all' ? TEMPLATE_TEXTS.all : TEMPLATE_TEXTS.tags[value],
}));

/** Everything at once: layout, type and motion of the whole clip. */
export function TemplatePanel() {
  const [tag, setTag] = useState<Tag>('all');
  const design = useDesign();
  // The clip looks like a template as long as putting it on again changes nothing.
  const active = useMemo(() => {
    const clip = { ...editor.get().clip!, design };
    return BUILT_IN_TEMPLATES.find((template) => same(applyTemplate(clip, template).design, design));
  }, [design]);
  const apply = (id: string) => {
    const template = BUILT_IN_TEMPLATES.find((each) => each.id === id)!;
    if (editor.dispatch({ type: 'apply-template', clipId: editor.get().clip!.id, template }))
      editor.say(TEMPLATE_TEXTS.applied(template.name), { undo: true });
  };
  return (
    <PanelSection title={TEMPLATE_TEXTS.title}>
      <Segmented label={TEMPLATE_TEXTS.filter} value={tag} choices={TAGS} onChange={setTag} />
      <LookGrid
        label={TEMPLATE_TEXTS.title}
        cards={BUILT_IN_TEMPLATES.filter((template) => tag === 'all' || template.tag === tag)}
        activeId={active?.id ?? null}
        aspect={9 / 16}
        picture={(id) => <TemplatePicture id={id} />}
        onPick={apply}
      />
    </PanelSection>
  );
}
