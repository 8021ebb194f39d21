import type { ReactNode } from 'react';
import { type CutSetting, onlyThisCut } from '#ui/editor/project/cut-scope.ts';
import { choicesOf, Segmented } from '#ui/kit/controls/fields.tsx';
import styles from './frame.module.css';
import { SCOPE_TEXTS } from './ko-frame.ts';

export function Hint({ children }: { children: ReactNode }) {
  return <p className={styles.hint}>{children}</p>;
}

interface ScopeProps {
  setting: CutSetting;
  isOwn: boolean;
  /** Removes the cut's own value. */
  onClip: () => void;
}

/** Chooses whether a setting applies to the clip or only to the current cut. */
export function Scope({ setting, isOwn, onClip }: ScopeProps) {
  const { label, ...names } = SCOPE_TEXTS;
  return (
    <Segmented
      label={label}
      value={isOwn ? 'cut' : 'clip'}
      choices={choicesOf(names)}
      onChange={(scope) => {
        onlyThisCut.set({ [setting]: scope === 'cut' });
        if (scope === 'clip') onClip();
      }}
    />
  );
}
