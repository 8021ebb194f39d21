import { type MouseEvent, useState } from 'react';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import type { ElementKind } from '#ui/places/feature.ts';
import { useRegistered } from '#ui/places/register.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import styles from './elements.module.css';
import { whyNoLayer } from './insert-layers.ts';
import { ELEMENT_TEXTS } from './ko-elements.ts';
import { panelView } from './panel-view.ts';

async function pickElementKind({ id, picker, add }: ElementKind): Promise<void> {
  try {
    if (picker) panelView.set({ picker: id, foundBy: '' });
    else await add?.();
  } catch (error) {
    reportFailure(`element ${id}`, error);
    editor.say(OFF_TEXTS.failed, { tone: 'fail' });
  }
}

/**
 * Ignores the second click of a double-click, which would otherwise add a second element before the panel has changed.
 */
export const dropSecondClick = (event: MouseEvent) => event.detail > 1 && event.stopPropagation();

function ElementCard({ card, off }: { card: ElementKind; off: string | null }) {
  const [isBusy, setBusy] = useState(false);
  const press = async () => {
    if (off) return editor.say(off);
    if (isBusy) return;
    setBusy(true);
    await pickElementKind(card);
    setBusy(false);
  };
  return (
    <button
      type="button"
      className={styles.card}
      title={off ?? card.help}
      aria-disabled={off ? true : undefined}
      aria-busy={isBusy || undefined}
      onClick={press}
    >
      <span>{isBusy ? <Spinner /> : <card.icon size={20} />}</span>
      {card.name}
    </button>
  );
}

export function ElementCards() {
  const cards = useRegistered('elements');
  const why = useEditor(whyNoLayer);
  return (
    <PanelSection title={ELEMENT_TEXTS.add}>
      <div className={styles.cards} onClickCapture={dropSecondClick}>
        {cards.map((card) => (
          <ElementCard key={card.id} card={card} off={why} />
        ))}
      </div>
      {why && <p className={styles.warning}>{why}</p>}
    </PanelSection>
  );
}
