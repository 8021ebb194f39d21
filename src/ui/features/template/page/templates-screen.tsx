import { Ellipsis, Plus } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import {
  BUILT_IN_TEMPLATES,
  DESIGN_DEFAULTS,
  type Template,
  TITLE_DEFAULTS,
} from '#shared/project/looks/templates.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { isFontFound } from '#ui/features/fonts/font-options.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { TemplateMenu } from '../cards/template-menu.tsx';
import { MENU, PAGE } from '../ko-templates.ts';
import { ReaderView, useCanRead } from '../reader/reader-view.tsx';
import { toggleDefault, useTemplates, whyNoRoom } from '../template-store.ts';
import { categories } from './categories.ts';
import { LookStage } from './look-stage.tsx';
import styles from './page.module.css';
import { type Sample, saveShots, showLook, useSample } from './sample-look.ts';
import { TemplateEditor } from './template-editor.tsx';
import { Filters, TemplateList } from './template-list.tsx';

const NOTICE_MS = 5000;
const PLAIN: Template = {
  id: 'plain',
  name: '',
  builtIn: false,
  design: { ...DESIGN_DEFAULTS, title: TITLE_DEFAULTS },
};

export function TemplatesScreen() {
  const { mine, defaultId } = useTemplates();
  const { filter, of } = useStore(categories, (state) => state);
  const opened = useSample();
  const canRead = useCanRead();
  const [search, setSearch] = useState('');
  const [pickedId, setPickedId] = useState<string>();
  const [edited, setEdited] = useState<Template | null>(null);

  const sample = typeof opened === 'string' ? null : opened;
  const all = [...(mine ?? []), ...BUILT_IN_TEMPLATES];
  const shown = all.filter(({ id, name }) => isFontFound(search, name) && (!filter || of.get(id) === filter));
  const picked = all.find(({ id }) => id === (pickedId ?? defaultId)) ?? all[0]!;
  const staged = edited ?? picked;
  useEffect(() => {
    if (sample) showLook(sample, staged);
  }, [sample, staged]);

  const whyNoEdit = whyNoRoom(mine) ?? (sample ? null : opened === 'failed' ? PAGE.noSample : PAGE.opening);
  const showNew = (id: string) => {
    setPickedId(id);
    setSearch('');
    categories.set({ filter: null });
  };
  const endEditing = (savedId?: string) => {
    setEdited(null);
    if (savedId) showNew(savedId);
  };
  // Makes a copy, because a new object applies the look to the sample again.
  const edit = (template: Template) => setEdited({ ...template });
  return (
    <>
      <div className={edited ? styles.editor : styles.screen}>
        {edited ? (
          <TemplateEditor onEnd={endEditing} />
        ) : (
          <>
            <header className={styles.head}>
              <h1>{PAGE.title}</h1>
              <Button kind="main" icon={<Plus size={15} />} off={whyNoEdit} onClick={() => edit(PLAIN)}>
                {PAGE.create}
              </Button>
              <PageMenu sample={sample} shown={shown} />
            </header>
            <div className={styles.list}>
              {canRead && <ReaderView place="templates" takesPictures onTemplate={({ id }) => showNew(id)} />}
              <Filters search={search} onSearch={setSearch} />
              <TemplateList
                all={all}
                shown={shown}
                activeId={picked.id}
                whyNoEdit={whyNoEdit}
                onPick={({ id }) => setPickedId(id)}
                onEdit={edit}
              />
            </div>
          </>
        )}
        {/* List and editor share one stage, because a new one would be black until it has loaded the video. */}
        <aside className={edited ? styles.edited : styles.preview} aria-label={PAGE.stage}>
          {sample ? (
            <LookStage />
          ) : (
            <div className={styles.stage}>
              {opened === 'failed' ? <PanelState kind="failed" title={PAGE.noSample} /> : <Spinner />}
            </div>
          )}
          {!edited && (
            <>
              <h3>{picked.name}</h3>
              <Button title={MENU.defaultHint} onClick={() => toggleDefault(picked)}>
                {picked.id === defaultId ? MENU.unsetDefault : MENU.makeDefault}
              </Button>
              <Button kind="quiet" off={whyNoEdit} onClick={() => edit(picked)}>
                {MENU.edit}
              </Button>
            </>
          )}
        </aside>
      </div>
      <PageNotice />
    </>
  );
}

function PageMenu({ sample, shown }: { sample: Sample | null; shown: readonly Template[] }) {
  const anchor = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const [drawing, setDrawing] = useState<AbortController | null>(null);
  useEffect(() => () => drawing?.abort(), [drawing]);
  const save = async () => {
    const hand = new AbortController();
    setDrawing(hand);
    await saveShots(sample!, shown, hand.signal);
    setDrawing(null);
  };
  const why = !sample ? PAGE.noSample : shown.length === 0 ? PAGE.nothing : null;
  return (
    <>
      <IconButton
        ref={anchor}
        icon={<Ellipsis size={16} />}
        label={PAGE.more}
        busy={drawing !== null}
        aria-haspopup="menu"
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <TemplateMenu
          anchor={anchor}
          label={PAGE.more}
          items={[{ id: 'shots', label: PAGE.shots, why }]}
          onPick={save}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}

/** Shows messages that the editor would show in its notice line. */
function PageNotice() {
  const notice = useEditor((state) => state.notice);
  useEffect(() => {
    const timer = notice ? setTimeout(editor.hush, NOTICE_MS) : undefined;
    return () => clearTimeout(timer);
  }, [notice]);
  return notice && <Toast text={notice.text} tone={notice.tone} />;
}
