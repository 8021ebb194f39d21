// A few animations for long videos, shown directly above the list of layers.
import { useState } from 'react';
import { idList } from '#motion/catalogue.ts';
import { motionRow } from '#motion/rows.ts';
import { useEditor, usePickedId } from '#ui/editor/project/editor-store.ts';
import shared from '#ui/features/elements/elements.module.css';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { panelView } from '#ui/features/elements/panel-view.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { addMotion } from './add-motion.ts';
import { LONGFORM_TEXTS } from './ko-motions.ts';

/**
 * The selection has one animation for each purpose: the speaker, the place, a quote, a number, and a call to action.
 */
const PURPOSES = [
  'lt-clean lt-side lt-dark name-bar',
  'chapter toc place-band scene-card',
  'key-points quote term summary-3',
  'bars line-chart big-stat timeline',
  'subscribe like bell follow',
].map(idList);

function newPick(before: readonly string[] = []): string[] {
  return PURPOSES.map((templates) => {
    const others = templates.filter((template) => !before.includes(template));
    return others[Math.floor(Math.random() * others.length)]!;
  });
}

interface LongformMotionPickerProps {
  /** Why nothing can be added. */
  blocked: string | null;
  onInsert: (template: string) => void;
  onAll: () => void;
}

function LongformMotionPicker({ blocked, onInsert, onAll }: LongformMotionPickerProps) {
  const [pick, setPick] = useState(() => newPick());
  const insert = (template: string) => {
    onInsert(template);
    setPick(newPick(pick));
  };
  return (
    <PanelSection
      title={LONGFORM_TEXTS.title}
      aside={
        <Button kind="quiet" title={LONGFORM_TEXTS.allHint} onClick={onAll}>
          {LONGFORM_TEXTS.all}
        </Button>
      }
    >
      <div className={shared.line}>
        {pick.map((template) => (
          <Button key={template} off={blocked} onClick={() => insert(template)}>
            {motionRow(template)!.name}
          </Button>
        ))}
      </div>
    </PanelSection>
  );
}

/** Keeps its selection while a picker or a layer's settings are open. */
export function LongformMotions() {
  const blocked = useEditor(whyNoLayer);
  const hasLayer = usePickedId('layer') !== null;
  const hasPicker = useStore(panelView, ({ picker }) => picker !== null);
  return (
    <div hidden={hasLayer || hasPicker}>
      <LongformMotionPicker
        blocked={blocked}
        onInsert={addMotion}
        onAll={() => panelView.set({ picker: 'motion' })}
      />
    </div>
  );
}
