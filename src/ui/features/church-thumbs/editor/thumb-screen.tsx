import { ArrowLeft, Redo2, Undo2 } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { SIZE_LABELS } from '#church/thumbs/thumb-limits.ts';
import { takesTyping } from '#ui/editor/controls/keys.ts';
import { activity } from '#ui/editor/project/activity.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { choicesOf, Segmented } from '#ui/kit/controls/fields.tsx';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { PanelState, Tabs } from '#ui/kit/controls/panel.tsx';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { RiskDialog, Toast } from '#ui/kit/popups/popup.tsx';
import { isPopupOpen } from '#ui/kit/popups/popup-keys.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { go, guardLeaving, type Place } from '#ui/places/place.ts';
import { EDITOR, failureOf, LIST } from '../ko-thumbs.ts';
import { forgetDecoded } from '../pictures.ts';
import { StickerTab, TextTab, ThemeTab } from './design-tabs.tsx';
import styles from './editor.module.css';
import { ExportDialog } from './export-dialog.tsx';
import { ItemBar } from './item-bar.tsx';
import { KeptTab } from './kept-tab.tsx';
import { openCard } from './open-card.ts';
import { PhotoTab } from './photo-tab.tsx';
import { takeFile } from './photo-work.ts';
import type { Session } from './session.ts';
import { ThumbStage } from './thumb-stage.tsx';

const TABS = { theme: ThemeTab, text: TextTab, photo: PhotoTab, stickers: StickerTab, kept: KeptTab };

const toList = () => go({ screen: 'church-thumbs' });

/** Saves before the screen is left. When saving fails, the user decides whether to leave. */
function useSavedLeaving(session: Session) {
  const [held, hold] = useState<{ leave: () => void } | null>(null);
  useEffect(() => {
    const { store, flush, saveAtOnce } = session;
    const unguard = guardLeaving(async (goOn) => {
      const leave = () => {
        session.close();
        goOn();
      };
      if (await flush()) leave();
      else hold({ leave });
    });
    const unfollow = store.subscribe(() => activity.set({ isSaving: store.get().saving === 'waiting' }));
    window.addEventListener('pagehide', saveAtOnce);
    return () => {
      window.removeEventListener('pagehide', saveAtOnce);
      unguard();
      unfollow();
      forgetDecoded();
      activity.set({ isSaving: false });
    };
  }, [session]);
  return [held, () => hold(null)] as const;
}

/** Undo keys for the thumbnail. Text fields keep their own undo. */
function useUndoKeys({ undo, redo }: Session) {
  useEffect(() => {
    const onKey = ({ metaKey, ctrlKey, shiftKey, code, target }: KeyboardEvent) => {
      if (!(metaKey || ctrlKey) || takesTyping(target) || isPopupOpen()) return;
      if (code === 'KeyZ' && !shiftKey) undo();
      else if (code === 'KeyZ' || code === 'KeyY') redo();
    };
    window.addEventListener('keydown', onKey);
    return () => window.removeEventListener('keydown', onKey);
  }, [undo, redo]);
}

function Head({ session, name }: { session: Session; name: string | null }) {
  const { store } = session;
  const title = useStore(store, ({ doc }) => doc.text.title.trim());
  const saving = useStore(store, (state) => state.saving);
  const size = useStore(store, (state) => state.size);
  const canUndo = useStore(store, ({ past }) => past.length > 0);
  const canRedo = useStore(store, ({ future }) => future.length > 0);
  const [isExporting, setExporting] = useState(false);
  return (
    <header className={styles.head}>
      <IconButton label={EDITOR.back} icon={<ArrowLeft size={17} />} onClick={toList} />
      <strong>{name ?? (title || LIST.create)}</strong>
      <span role="status" data-saving={saving}>
        {EDITOR.states[saving]}
      </span>
      {saving === 'failed' && <Button onClick={session.flush}>{EDITOR.saveAgain}</Button>}
      <IconButton
        label={EDITOR.undo}
        icon={<Undo2 size={16} />}
        off={!canUndo && EDITOR.nothingToUndo}
        onClick={session.undo}
      />
      <IconButton
        label={EDITOR.redo}
        icon={<Redo2 size={16} />}
        off={!canRedo && EDITOR.nothingToRedo}
        onClick={session.redo}
      />
      <Segmented
        label={EDITOR.size}
        value={size}
        choices={choicesOf(SIZE_LABELS)}
        onChange={session.showSize}
      />
      <Button kind="main" onClick={() => setExporting(true)}>
        {EDITOR.export}
      </Button>
      {isExporting && <ExportDialog session={session} onClose={() => setExporting(false)} />}
    </header>
  );
}

function ThumbEditor({ session, name }: { session: Session; name: string | null }) {
  const [tab, setTab] = useState<keyof typeof TABS>('theme');
  const outcome = useStore(session.store, (state) => state.outcome);
  const [held, release] = useSavedLeaving(session);
  useUndoKeys(session);
  const isOver = useFileDrop(([file]) => {
    setTab('photo');
    return file && takeFile(session, file, 'photo');
  });
  const Tab = TABS[tab];
  return (
    <div className={styles.screen}>
      <Head session={session} name={name} />
      <main className={styles.work} data-over={isOver || undefined}>
        <ThumbStage session={session} />
        <ItemBar session={session} />
        {outcome && (
          <Toast text={outcome.text} tone="fail" onClose={() => session.store.set({ outcome: null })} />
        )}
      </main>
      <aside className={styles.side}>
        <Tabs label={EDITOR.tools} value={tab} tabs={choicesOf(EDITOR.tabs)} onChange={setTab} />
        <div key={tab} role="tabpanel" aria-label={EDITOR.tabs[tab]}>
          <Tab session={session} />
        </div>
      </aside>
      {held && (
        <RiskDialog
          title={EDITOR.states.failed}
          text={EDITOR.leaveHint}
          safe={EDITOR.stay}
          risk={EDITOR.leaveAnyway}
          onRisk={held.leave}
          onClose={release}
        />
      )}
    </div>
  );
}

export function ThumbScreen({ place: { id } }: { place: Place }) {
  const [opened] = useAnswer(useCallback(() => openCard(id), [id]));
  if (!opened) return null;
  if (opened.ok) return <ThumbEditor session={opened.session} name={opened.name} />;
  return (
    <PanelState
      kind="failed"
      title={failureOf(opened).text}
      action={{ label: EDITOR.back, onClick: toList }}
    />
  );
}
