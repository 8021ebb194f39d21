import { BAR_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { Tabs } from '#ui/kit/controls/panel.tsx';
import type { Tab } from '#ui/places/feature.ts';
import { useRegistered } from '#ui/places/register.ts';
import styles from './desktop-shorts-workspace.module.css';

/** Returns the first tab when the selected one no longer exists. */
export function useOpenTab(): Tab {
  const id = useEditor((state) => state.tab);
  const tabs = useRegistered('tabs');
  return tabs.find((tab) => tab.id === id) ?? tabs[0]!;
}

export function TabRail() {
  const open = useOpenTab();
  const tabs = useRegistered('tabs').map(({ id, name, icon: Icon }) => ({
    value: id,
    label: name,
    icon: <Icon size={18} />,
  }));
  return (
    <div className={styles.rail}>
      <Tabs
        rail
        label={BAR_TEXTS.panels}
        value={open.id}
        tabs={tabs}
        onChange={(id) => (id === open.id ? void open.onAgain?.() : editor.openTab(id))}
      />
    </div>
  );
}
