import { SWAP_TEXTS } from '#editing/scratch/made/ko-swap.ts';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { cardWork } from './card-work.ts';

/** Shown below the stage, where the old words still stand on the card. */
export function CardRow() {
  const percent = useStore(cardWork, (state) => state.percent);
  return <StatusRow text={SWAP_TEXTS.cardsMaking} progress={{ percent, label: SWAP_TEXTS.cardsMaking }} />;
}
