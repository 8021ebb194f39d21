import { WandSparkles } from 'lucide-react';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { filling, fillStockSpots } from './fill-spots.ts';
import { FILL } from './ko-stock.ts';

export function FillButton() {
  const run = useStore(filling, (state) => state.run);
  const why = useEditor(whyNoLayer);
  return (
    <Button
      icon={<WandSparkles size={15} />}
      title={FILL.help}
      off={why}
      busy={run !== null}
      onClick={fillStockSpots}
    >
      {run ? FILL.step(run.done, run.count) : FILL.name}
    </Button>
  );
}

export const FillSection = () => (
  <PanelSection title={FILL.section}>
    <FillButton />
  </PanelSection>
);
