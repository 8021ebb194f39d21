import { useMemo, useState } from 'react';
import { same } from '#shared/project/checks/fields.ts';
import { applyTemplate, BUILT_IN_TEMPLATES, type Template } from '#shared/project/looks/templates.ts';
import { TEMPLATE_TAGS } from '#shared/project/project-types.ts';
import { useDesign } from '#ui/editor/looks/edit-look.ts';
import { TEMPLATE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LookGrid } from '#ui/editor/looks/look-grid.tsx';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { TemplatePicture } from '#ui/editor/looks/template-picture.tsx';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { keepableLook } from '#ui/features/kept-look/kept-look.ts';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { applyTemplateById } from './apply-template.ts';
import { KeepLookChip } from './keep-look-chip.tsx';
import { APPLY, READER } from './ko-templates.ts';
import { OwnTemplates } from './own-templates.tsx';
import { ReaderView, useCanRead } from './reader/reader-view.tsx';
import styles from './template.module.css';
import { lookOnly } from './template-parts.ts';
import { reloadTemplates, useTemplates } from './template-store.ts';

const SHOWN_LOOKS = 9;

type Tag = (typeof TEMPLATE_TAGS)[number] | 'all';

const TAGS = (['all', ...TEMPLATE_TAGS] as const).map((value) => ({
  value,
  label: value === 'all' ? TEMPLATE_TEXTS.all : TEMPLATE_TEXTS.tags[value],
}));

export function TemplatePanel() {
  const [tag, setTag] = useState<Tag>('all');
  const [scope, setScope] = useState<'one' | 'all'>('one');
  const design = useDesign();
  const clipId = useEditor(({ clip }) => clip?.id);
  const clipCount = useEditor(({ project }) => project.clips.length);
  const { mine, keptLook } = useTemplates();
  const canRead = useCanRead();
  const allClips = scope === 'all';
  // A clip matches a template when applying it again would change nothing.
  const [ownId, builtInId] = useMemo(() => {
    const clip = { ...editor.get().clip!, design };
    const fits = (template: Template) => same(applyTemplate(clip, lookOnly(template)).design, design);
    return [mine?.find(fits)?.id, BUILT_IN_TEMPLATES.find(fits)?.id];
  }, [design, mine]);
  const scopes = [
    { value: 'one', label: APPLY.one },
    { value: 'all', label: APPLY.all(clipCount) },
  ] as const;
  return (
    <>
      {clipCount > 1 && (
        <div className={styles.line}>
          <LookRow label={APPLY.scope}>
            <Segmented label={APPLY.scope} value={scope} choices={scopes} onChange={setScope} />
          </LookRow>
        </div>
      )}
      <OwnTemplates activeId={ownId} allClips={allClips} />
      <PanelSection title={TEMPLATE_TEXTS.title}>
        <Segmented label={TEMPLATE_TEXTS.filter} value={tag} choices={TAGS} onChange={setTag} />
        <LookGrid
          label={TEMPLATE_TEXTS.title}
          cards={BUILT_IN_TEMPLATES.filter((template) => tag === 'all' || template.tag === tag)}
          activeId={builtInId ?? null}
          first={SHOWN_LOOKS}
          aspect={9 / 16}
          picture={(id) => <TemplatePicture id={id} />}
          onPick={(id) => applyTemplateById(id, { allClips })}
        />
      </PanelSection>
      <div className={styles.line}>
        <KeepLookChip design={design} refreshKey={JSON.stringify(keptLook)} onChange={reloadTemplates} />
      </div>
      {canRead && (
        <PanelSection title={READER.title}>
          <ReaderView
            place={`clip:${clipId}`}
            look={keepableLook(design)}
            onTemplate={({ id }) => applyTemplateById(id, { allClips })}
          />
        </PanelSection>
      )}
    </>
  );
}
