import { House } from 'lucide-react';
import { useRef, useState } from 'react';
import { BAR_TEXTS, HOME_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Popover } from '#ui/kit/popups/popup.tsx';
import styles from './top-bar.module.css';

/** `background`: work continues without the editor. `ask`: this many videos would not be exported. */
type Leave = { mode: 'go' | 'background' } | { mode: 'ask'; count: number };

export function HomeButton({ onHome, leave }: { onHome: () => void; leave: Leave }) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const asks = leave.mode === 'ask';
  const stay = () => setOpen(false);
  return (
    <>
      <IconButton
        ref={button}
        icon={<House size={17} />}
        label={BAR_TEXTS.home}
        title={`${BAR_TEXTS.home} · ${leave.mode === 'background' ? HOME_TEXTS.background : HOME_TEXTS.tip}`}
        aria-expanded={asks ? isOpen : undefined}
        onClick={asks ? () => setOpen(!isOpen) : onHome}
      />
      {asks && isOpen && (
        <Popover anchor={button} label={BAR_TEXTS.home} onClose={stay}>
          <div className={styles.question} role="alert">
            <p>{HOME_TEXTS.ask(leave.count)}</p>
            <Button onClick={stay}>{HOME_TEXTS.stay}</Button>
            <Button kind="danger" onClick={onHome}>
              {HOME_TEXTS.go}
            </Button>
          </div>
        </Popover>
      )}
    </>
  );
}
