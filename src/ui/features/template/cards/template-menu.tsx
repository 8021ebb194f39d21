import { Check } from 'lucide-react';
import { Fragment, type RefObject, useEffect, useRef, useState } from 'react';
import popup from '#ui/kit/popups/popup.module.css';
import { Popover } from '#ui/kit/popups/popup.tsx';
import { MENU } from '../ko-templates.ts';
import styles from './cards.module.css';
import type { TemplateMenuItem } from './menu-items.ts';

interface TemplateMenuProps {
  anchor: RefObject<HTMLElement | null>;
  label: string;
  items: readonly TemplateMenuItem[];
  onPick(id: string): void;
  onClose(): void;
}

export function TemplateMenu({ anchor, label, items, onPick, onClose }: TemplateMenuProps) {
  const [armed, setArmed] = useState<string | null>(null);
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => box.current!.querySelector<HTMLElement>('button:enabled')?.focus(), []);
  const close = () => {
    if (box.current?.contains(document.activeElement)) anchor.current?.focus({ preventScroll: true });
    onClose();
  };
  const pick = ({ id, asksTwice, staysOpen }: TemplateMenuItem) => {
    if (asksTwice && armed !== id) return setArmed(id);
    setArmed(null);
    if (!staysOpen) close();
    onPick(id);
  };
  return (
    <Popover anchor={anchor} label={label} onClose={close}>
      <div ref={box} className={styles.menu} role="menu" aria-label={label}>
        {items.map((item, at) => (
          <Fragment key={item.id}>
            {at > 0 && item.group !== items[at - 1]!.group && <hr />}
            <button
              type="button"
              className={popup.menuItem}
              {...(item.checked === undefined
                ? { role: 'menuitem' }
                : { role: 'menuitemcheckbox', 'aria-checked': item.checked })}
              disabled={Boolean(item.why)}
              data-armed={armed === item.id || undefined}
              title={[item.label, item.why, item.hint].filter(Boolean).join(' · ')}
              onClick={() => pick(item)}
            >
              {armed === item.id ? MENU.again(item.label) : item.label}
              {item.checked && <Check size={14} />}
            </button>
          </Fragment>
        ))}
      </div>
    </Popover>
  );
}
