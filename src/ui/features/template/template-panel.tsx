import { useMemo, useState } from 'react';
import { same } from '#shared/project/fields.ts';
import { TEMPLATE_TAGS } from '#shared/project/project-types.ts';
import { applyTemplate, BUILT_IN_TEMPLATES } from '#shared/project/templates.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { useDesign } from '#ui/features/looks/edit-look.ts';
import { TEMPLATE_TEXTS } from '#ui/features/looks/ko-looks.ts';
import { LookGrid } from '#ui/features/looks/look-grid.tsx';
import { TemplatePicture } from '#ui/features/looks/template-picture.tsx';
import { Segmented } from '#ui/kit/fields.tsx';
import { PanelSection } from '#ui/kit/panel.tsx';
import { KeepLookChip } from './keep-look-chip.tsx';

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
      <KeepLookChip design={design} />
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
