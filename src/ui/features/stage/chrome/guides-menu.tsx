import { Smartphone } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Switch } from '#ui/kit/controls/fields.tsx';
import { MenuItem, Popover } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { LiveStage } from '../picture/live-stage.ts';
import styles from './chrome.module.css';
import { COVERED, type Covered, isHiddenBy, textRectSummary } from './chrome-layouts.ts';
import { guidePrefs, STAGE_PLATFORMS, setGuides } from './guide-prefs.ts';
import { GUIDE_TEXTS, PLATFORM_NAMES } from './ko-chrome.ts';
import { useIsShort } from './stage-guides.tsx';

export function GuidesMenu({ live }: { live: LiveStage }) {
  const { deadzone, grid, platform } = useStore(guidePrefs, (prefs) => prefs);
  const isShort = useIsShort();
  const hidden = useHiddenTexts(live, isShort ? COVERED[platform] : null);
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => actions.provide({ stageGuides: () => setOpen(true) }), []);
  return (
    <>
      <Button
        ref={button}
        kind="quiet"
        icon={<Smartphone size={15} />}
        aria-label={GUIDE_TEXTS.menu}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {isShort && platform !== 'none' ? PLATFORM_NAMES[platform] : GUIDE_TEXTS.menu}
        {hidden[0] && <span className={styles.warning}>{GUIDE_TEXTS.covered[hidden[0]]}</span>}
      </Button>
      {isOpen && (
        <Popover anchor={button} label={GUIDE_TEXTS.menu} onClose={() => setOpen(false)}>
          <div className={styles.menu}>
            {STAGE_PLATFORMS.map((each) => (
              <MenuItem
                key={each}
                chosen={each === platform}
                off={!isShort && each !== 'none' && GUIDE_TEXTS.upright}
                onClick={() => setGuides({ platform: each })}
              >
                {PLATFORM_NAMES[each]}
              </MenuItem>
            ))}
            <div className={styles.switches}>
              <FieldRow label={GUIDE_TEXTS.deadzone}>
                <Switch
                  label={GUIDE_TEXTS.deadzone}
                  on={deadzone && isShort}
                  disabled={!isShort}
                  onToggle={(on) => setGuides({ deadzone: on })}
                />
              </FieldRow>
              <FieldRow label={GUIDE_TEXTS.grid}>
                <Switch label={GUIDE_TEXTS.grid} on={grid} onToggle={(on) => setGuides({ grid: on })} />
              </FieldRow>
              {hidden.map((name) => (
                <p key={name} className={styles.warning}>
                  {GUIDE_TEXTS.hidden[name]}
                </p>
              ))}
              <p>{isShort ? GUIDE_TEXTS.notInFilm : GUIDE_TEXTS.upright}</p>
            </div>
          </div>
        </Popover>
      )}
    </>
  );
}

/** Names the texts that extend into the covered areas at the top and bottom. */
function useHiddenTexts(live: LiveStage, covered: Covered | null) {
  const summary = textRectSummary(useStore(live, (view) => view.document.captions?.textRects));
  return (['caption', 'title'] as const).filter((name) => {
    const box = summary?.[name];
    return !!covered && !!box && isHiddenBy(covered, box);
  });
}
