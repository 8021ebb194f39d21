import { ChevronLeft } from 'lucide-react';
import { useState } from 'react';
import { MAX_TEMPLATE_NAME } from '#shared/project/looks/template-check.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { useHeldWay } from '#ui/editor/project/use-leave-guard.tsx';
import { CaptionPanel } from '#ui/features/caption/caption-panel.tsx';
import { VideoPlacePanel } from '#ui/features/frame/frame-panel.tsx';
import { TitlePanel } from '#ui/features/title/title-panel.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { Tabs } from '#ui/kit/controls/panel.tsx';
import { RiskDialog } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { MINE, PAGE, PART_NAMES } from '../ko-templates.ts';
import type { TemplatePart } from '../template-parts.ts';
import { saveDesignAsTemplate, templates, uniqueName } from '../template-store.ts';
import styles from './page.module.css';
import { editedLook } from './sample-look.ts';

const TABS = (Object.keys(PART_NAMES) as TemplatePart[]).map((value) => ({
  value,
  label: PART_NAMES[value],
}));

const isUnchanged = () => editor.get().history.past.length === 0;

/** Shows the editor's controls for the sample clip. `onEnd` receives the id of the saved template. */
export function TemplateEditor({ onEnd }: { onEnd(savedId?: string): void }) {
  const [part, setPart] = useState<TemplatePart>('title');
  const [name, setName] = useState('');
  const { mine, isSaving } = useStore(templates, (state) => state);
  const { asked, setAsked, stay } = useHeldWay(isUnchanged);
  const save = async () => {
    const id = await saveDesignAsTemplate(editedLook(), name);
    if (id) onEnd(id);
  };
  return (
    <>
      <header className={styles.head}>
        <Button
          kind="quiet"
          icon={<ChevronLeft size={16} />}
          onClick={() => (isUnchanged() ? onEnd() : setAsked({ way: onEnd }))}
        >
          {PAGE.back}
        </Button>
        <h2>{PAGE.create}</h2>
        <TextField
          label={MINE.name}
          placeholder={uniqueName('', mine ?? [])}
          value={name}
          maxLength={MAX_TEMPLATE_NAME}
          onChange={setName}
        />
        <Button kind="main" busy={isSaving} onClick={save}>
          {PAGE.save}
        </Button>
      </header>
      <div className={styles.controls}>
        <Tabs label={PAGE.controls} value={part} tabs={TABS} onChange={setPart} />
        <div key={part} role="tabpanel" aria-label={PART_NAMES[part]}>
          {part === 'title' && <TitlePanel lookOnly />}
          {part === 'captions' && <CaptionPanel />}
          {part === 'frame' && <VideoPlacePanel lookOnly />}
        </div>
      </div>
      {asked && (
        <RiskDialog
          title={PAGE.unsaved}
          text={PAGE.unsavedText}
          safe={PAGE.stay}
          risk={PAGE.leave}
          onRisk={asked.way}
          onClose={stay}
        />
      )}
    </>
  );
}
