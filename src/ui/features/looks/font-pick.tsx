import { Check, ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import {
  type CurrentFontPreset,
  FONT_PRESET_OPTIONS,
  toDisplayFontPreset,
} from '#media/shorts-font-presets.ts';
import { Popover } from '#ui/kit/popup.tsx';
import { LOOK_TEXTS } from './ko-looks.ts';
import styles from './looks.module.css';

export interface FontPickProps {
  label: string;
  preset: string | undefined;
  /** A font of the user's own, which wins. */
  family?: string;
  onPick: (preset: CurrentFontPreset) => void;
}

/** Each font is written in itself. */
const Sample = ({ preset }: { preset: string }) => (
  <img className={styles.font} src={`./looks/fonts/${preset}.webp`} alt="" draggable={false} />
);

export function FontPick({ label, preset, family, onPick }: FontPickProps) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const shown = family ? null : toDisplayFontPreset(preset ?? 'pretendard-bold');
  const current = FONT_PRESET_OPTIONS.find(({ value }) => value === shown);
  const close = () => setOpen(false);
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.fontButton}
        aria-label={`${label}: ${current?.label ?? family}`}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {current && <Sample preset={current.value} />}
        <span>{current ? current.label : LOOK_TEXTS.ownFont(family ?? '')}</span>
        <ChevronDown size={14} />
      </button>
      {isOpen && (
        <Popover anchor={button} label={label} onClose={close}>
          <div className={styles.fonts}>
            {FONT_PRESET_OPTIONS.map(({ value, label: name }) => (
              <button
                key={value}
                type="button"
                className={styles.fontRow}
                aria-pressed={value === shown}
                onClick={() => {
                  onPick(value);
                  close();
                }}
              >
                <Sample preset={value} />
                <span>{name}</span>
                {value === shown && <Check size={14} />}
              </button>
            ))}
          </div>
        </Popover>
      )}
    </>
  );
}
