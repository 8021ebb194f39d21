import { History } from 'lucide-react';
import { useRef } from 'react';
import { type HistoryStep, historySteps } from '#ui/editor/project/edit-history.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { HISTORY_PANEL } from '#ui/editor/project/ko-history.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { MenuItem, Popover } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { historyMenu } from './bar-menus.ts';
import styles from './top-bar.module.css';

const TICK_MS = 15_000;

export function HistoryButton() {
  const isOpen = useStore(historyMenu, (menu) => menu.isOpen);
  const setOpen = (open: boolean) => historyMenu.set({ isOpen: open });
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <IconButton
        ref={button}
        icon={<History size={17} />}
        label={HISTORY_PANEL.name}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <Popover anchor={button} label={HISTORY_PANEL.name} onClose={() => setOpen(false)}>
          <HistoryPanel />
        </Popover>
      )}
    </>
  );
}

/** Stays open after a jump, because users try several steps to find the right one. */
function HistoryPanel() {
  const history = useEditor((state) => state.history);
  const now = new Date(useNow(TICK_MS));
  const age = ({ at }: HistoryStep) => at !== null && dateText(new Date(at).toISOString(), now);
  return (
    <div className={styles.history}>
      <p className={styles.note}>{HISTORY_PANEL.tip}</p>
      {historySteps(history, editor.steps)
        .toReversed()
        .map((step) => (
          <div
            key={step.depth}
            data-state={step.state}
            title={step.state === 'future' ? HISTORY_PANEL.future : undefined}
          >
            <MenuItem
              chosen={step.state === 'now'}
              aside={age(step)}
              onClick={() => editor.jumpTo(step.depth)}
            >
              {step.label} {step.state !== 'past' && <Chip>{HISTORY_PANEL[step.state]}</Chip>}
            </MenuItem>
          </div>
        ))}
      {history.dropped > 0 && <p className={styles.note}>{HISTORY_PANEL.dropped(history.dropped)}</p>}
    </div>
  );
}
