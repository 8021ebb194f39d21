import { ChevronDown, Folder, Redo2, Search, Undo2 } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { isTextSession } from '#editing/proposals/text-session.ts';
import { newId } from '#shared/project/project-types.ts';
import { BAR_TEXTS, MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { makeJobs, useControl } from '#ui/editor/controls/workspace-actions.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import type { ProjectSaver } from '#ui/editor/project/project-saver.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { MenuItem, Popover } from '#ui/kit/popups/popup.tsx';
import { capture } from '#ui/kit/state/capture.ts';
import { createStore, type Store, useStore } from '#ui/kit/state/store.ts';
import { goHome } from '#ui/places/place.ts';
import { Slot } from '#ui/places/placed.tsx';
import { useRegistered } from '#ui/places/register.ts';
import { clipMenu, exportMenu } from './bar-menus.ts';
import { ClipList, OtherScenes } from './clip-list.tsx';
import { ExportLine } from './export-line.tsx';
import { HistoryButton } from './history-panel.tsx';
import { HomeButton } from './home-button.tsx';
import styles from './top-bar.module.css';

export function TopBar({ saver }: { saver: ProjectSaver }) {
  const name = useEditor((state) => state.project.name);
  const undone = useEditor((state) => editor.steps.get(state.project)?.label);
  const redone = useEditor(({ history }) => editor.steps.get(history.future[0]!)?.label);
  const palette = useControl('palette');
  return (
    <header className={styles.bar}>
      <WayHome />
      <strong className={styles.name} title={name}>
        {name}
      </strong>
      <span className={styles.divider} />
      <ClipPicker />
      <ExportLine />
      <SaveLine saver={saver} />
      <Slot name="top-bar" props={{}} />
      <IconButton
        icon={<Search size={17} />}
        label={palette.name}
        title={palette.title}
        onClick={palette.run}
      />
      <HistoryTool control="undo" icon={<Undo2 size={17} />} step={undone} />
      <HistoryTool control="redo" icon={<Redo2 size={17} />} step={redone} />
      <HistoryButton />
      <span className={styles.divider} />
      <ExportButton />
      <ExportMenu />
    </header>
  );
}

/** A running export continues without its project, but a waiting one needs the project open. */
function WayHome() {
  const mode = useStore(makeJobs, ({ waiting, running }) =>
    waiting ? 'ask' : running ? 'background' : 'go',
  );
  const leave = () => {
    makeJobs.cancelWaiting();
    goHome();
  };
  return <HomeButton onHome={leave} leave={mode === 'ask' ? { mode, count: 1 } : { mode }} />;
}

/** `step` names the edit that would be undone or redone. */
function HistoryTool({ control, icon, step }: { control: string; icon: ReactNode; step?: string }) {
  const { name, key, why, run } = useControl(control);
  const title = `${name}${step ? `: ${step}` : ''} (${key})`;
  return <IconButton icon={icon} label={name} title={title} off={why} onClick={run} />;
}

/** Shows the target folder when no dialog will ask for it. */
function ExportButton() {
  const { name, title, why, run } = useControl('exportOne');
  const folder = useStore(makeJobs, (state) => state.quickFolder);
  useEffect(() => void makeJobs.readPlace(), []);
  return (
    <Button
      kind="main"
      off={why}
      title={folder ? `${title} · ${MAKE_TEXTS.goesTo(folder)}` : title}
      onClick={run}
    >
      {name}
      {folder && (
        <span className={styles.folder} aria-hidden>
          <Folder size={12} />
          <span>{folder}</span>
        </span>
      )}
    </Button>
  );
}

function ExportMenu() {
  const rows = useRegistered('controls').filter(({ inExportMenu }) => inExportMenu);
  return (
    <MenuButton
      label={BAR_TEXTS.exportMenu}
      kind="plain"
      className={styles.more}
      openness={exportMenu}
      above={<Slot name="export-menu" props={{}} />}
    >
      {rows.map(({ id }) => (
        <ExportRow key={id} control={id} />
      ))}
    </MenuButton>
  );
}

function ExportRow({ control }: { control: string }) {
  const { name, key, why, run } = useControl(control);
  return (
    <MenuItem off={why} aside={key} onClick={run}>
      {name}
    </MenuItem>
  );
}

/** Shows "saved" only while all changes are on the disk. */
function SaveLine({ saver }: { saver: ProjectSaver }) {
  const state = useStore(saver, ({ saved, failure }) => (saved ? 'saved' : failure ? 'unsaved' : 'saving'));
  return <span className={styles.saved}>{BAR_TEXTS[state]}</span>;
}

/** A button that opens a menu. Pressing one of its rows closes the menu. */
function MenuButton({
  label,
  face,
  kind,
  className,
  openness,
  above,
  children,
}: {
  label: string;
  face?: ReactNode;
  kind: 'plain' | 'quiet';
  className?: string;
  /** For a menu that can also be opened from elsewhere. */
  openness?: Store<{ isOpen: boolean }>;
  /** Settings above the menu's rows. */
  above?: ReactNode;
  children: ReactNode;
}) {
  const [store] = useState(() => openness ?? createStore({ isOpen: false }));
  const open = useStore(store, ({ isOpen }) => isOpen);
  const setOpen = (isOpen: boolean) => store.set({ isOpen });
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <Button
        ref={button}
        kind={kind}
        className={className}
        aria-label={label}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {face}
        <ChevronDown size={15} />
      </Button>
      {open && (
        <Popover anchor={button} label={label} onClose={() => setOpen(false)}>
          {above}
          {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: keys press the buttons inside */}
          <div onClick={() => setOpen(false)}>{children}</div>
        </Popover>
      )}
    </>
  );
}

/** Reads only the clip's displayed values, because the clip object changes with every move of a drag. */
function ClipPicker() {
  const clipId = useEditor((state) => state.clip!.id);
  const title = useEditor((state) => state.clip!.title);
  const place = useEditor(({ project, clip }) => project.clips.indexOf(clip!) + 1);
  const isOnly = useEditor((state) => state.project.clips.length === 1);
  const hasAiScenes = useEditor(
    ({ project: { recommendations } }) => recommendations && !isTextSession(recommendations),
  );
  const [renaming, setRenaming] = useState(false);
  if (renaming) return <ClipName clipId={clipId} title={title} onDone={() => setRenaming(false)} />;
  const copy = () => {
    const newClipId = newId();
    if (!editor.dispatch({ type: 'duplicate-clip', clipId, newClipId, title: BAR_TEXTS.copyOf(title) }))
      return;
    capture('clip_made', { count: 1, from: 'editor' });
    editor.openClip(newClipId);
  };
  const remove = () => {
    editor.dispatch({ type: 'remove-clip', clipId });
    editor.say(BAR_TEXTS.removed(title), { undo: true });
  };
  return (
    <MenuButton
      label={BAR_TEXTS.clips}
      kind="quiet"
      openness={clipMenu}
      className={styles.clip}
      face={
        <span data-ai-scenes={hasAiScenes || undefined}>
          {!isOnly && `${place} · `}
          {title}
        </span>
      }
    >
      <ClipList />
      <hr className={styles.line} />
      <MenuItem onClick={() => setRenaming(true)}>{BAR_TEXTS.rename}</MenuItem>
      <MenuItem onClick={copy}>{BAR_TEXTS.copy}</MenuItem>
      <MenuItem off={isOnly && BAR_TEXTS.lastClip} onClick={remove}>
        {BAR_TEXTS.remove}
      </MenuItem>
      <OtherScenes />
    </MenuButton>
  );
}

function ClipName({ clipId, title, onDone }: { clipId: string; title: string; onDone: () => void }) {
  const [text, setText] = useState(title);
  const keep = () => {
    if (text.trim()) editor.dispatch({ type: 'rename-clip', clipId, title: text.trim() });
    onDone();
  };
  return (
    <TextField
      label={BAR_TEXTS.clipName}
      className={styles.clipName}
      value={text}
      autoFocus
      onFocus={(event) => event.target.select()}
      onChange={setText}
      onBlur={keep}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter') keep();
        if (event.key === 'Escape') onDone();
      }}
    />
  );
}
