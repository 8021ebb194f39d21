import { Bold, Italic, Underline } from 'lucide-react';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { CAPTION_LOOK_TEXTS, MARK_NAMES } from './ko-looks.ts';
import { LookRow } from './look-row.tsx';
import styles from './looks.module.css';

const ICONS = { bold: Bold, italic: Italic, underline: Underline };
type LetterMark = keyof typeof ICONS;

interface LetterMarksProps {
  /** False for fonts that are bold already. */
  hasBold: boolean;
  isOn(mark: LetterMark): boolean;
  onToggle(mark: LetterMark, on: boolean): void;
}

export function LetterMarks({ hasBold, isOn, onToggle }: LetterMarksProps) {
  return (
    <LookRow label={CAPTION_LOOK_TEXTS.marks}>
      <div className={styles.marks}>
        {(Object.keys(ICONS) as LetterMark[]).map((mark) => {
          if (mark === 'bold' && !hasBold) return null;
          const Icon = ICONS[mark];
          return (
            <IconButton
              key={mark}
              kind="plain"
              label={MARK_NAMES[mark]}
              icon={<Icon size={15} />}
              pressed={isOn(mark)}
              onClick={() => onToggle(mark, !isOn(mark))}
            />
          );
        })}
      </div>
    </LookRow>
  );
}
