import { Zap } from 'lucide-react';
import { memo, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import type { Clip } from '#shared/project/project-types.ts';
import { actions, useControl } from '#ui/editor/controls/workspace-actions.ts';
import { placeAbove } from '#ui/kit/popups/place-above.ts';
import { Popover } from '#ui/kit/popups/popup.tsx';
import { Placed } from '#ui/places/placed.tsx';
import styles from './hook.module.css';
import { HOOK_TEXTS } from './ko-hook.ts';

const panel = async () => (await import('./hook-panel.tsx')).HookPanel;

/** A button behind the end of the ruler. */
export function EndHookChip({ clip }: { clip: Clip }) {
  return (
    // Presses on the button or in its panel must not move the playhead.
    <span className={styles.end} data-flag onPointerDown={(event) => event.stopPropagation()}>
      <HookChip isOn={clip.segments.some(({ coldOpen }) => coldOpen)} />
    </span>
  );
}

/** Memoised, because a trimmed cut doesn't change it. */
const HookChip = memo(function HookChip({ isOn }: { isOn: boolean }) {
  const { why, run } = useControl('hookLines');
  const state = why ? 'off' : isOn ? 'on' : 'offered';
  const [isOpen, setOpen] = useState(false);
  const chip = useRef<HTMLButtonElement>(null);
  const close = () => setOpen(false);
  if (isOpen && state === 'off') close();
  useEffect(
    () =>
      actions.provide({
        hookLines: () => setOpen((open) => !open),
      }),
    [],
  );
  return (
    <>
      <button
        ref={chip}
        type="button"
        className={styles.chip}
        data-state={state}
        aria-disabled={why ? true : undefined}
        aria-expanded={isOpen}
        title={why ?? HOOK_TEXTS.hint}
        onClick={run}
      >
        <Zap size={11} />
        {state === 'on' ? HOOK_TEXTS.chipOn : HOOK_TEXTS.chip}
      </button>
      {isOpen &&
        createPortal(
          <Popover anchor={chip} label={HOOK_TEXTS.heading} place={placeAbove} onClose={close}>
            <Placed id="hook" view={panel} props={{ onChosen: close }} failure="line" />
          </Popover>,
          document.body,
        )}
    </>
  );
});
