import { ImageOff } from 'lucide-react';
import { useState } from 'react';
import { type StockItem, stockKeyOf, stockSourceLabel } from '#shared/stock.ts';
import { clockText } from '#shared/time-text.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { fetching, fetchStockItem } from './fetch-item.ts';
import { KIND_NAMES, STOCK } from './ko-stock.ts';
import styles from './stock.module.css';

async function openCredit(url: string): Promise<void> {
  const answer = await qxDesktop!.shorts.stock.open({ url }).catch(() => null);
  if (!answer?.ok) editor.say(STOCK.unopened, { tone: 'fail' });
}

export function StockTile({ item, why }: { item: StockItem; why: string | null }) {
  const { kind, source, thumb, seconds, credit } = item;
  const isComing = useStore(fetching, ({ key }) => key === stockKeyOf(item));
  const [isBroken, setBroken] = useState(false);
  const name = STOCK.add(KIND_NAMES[kind], credit.name);
  return (
    <li className={styles.tile}>
      <button
        type="button"
        className={styles.picture}
        aria-label={name}
        aria-disabled={why ? true : undefined}
        title={why ?? name}
        onClick={() => fetchStockItem(item)}
      >
        {isBroken ? (
          <ImageOff size={20} />
        ) : (
          <img
            src={thumb}
            alt=""
            loading="lazy"
            referrerPolicy="no-referrer"
            draggable={false}
            onError={() => setBroken(true)}
          />
        )}
        {seconds !== undefined && <span className="figures">{clockText(seconds)}</span>}
      </button>
      {isComing && <Coming />}
      <button
        type="button"
        className={styles.credit}
        title={STOCK.credit}
        onClick={() => openCredit(credit.url)}
      >
        <span>{credit.name}</span> · {stockSourceLabel(source)}
      </button>
    </li>
  );
}

function Coming() {
  const percent = useStore(fetching, (state) => state.percent);
  return (
    <div className={styles.coming} role="status">
      {STOCK.fetching}
      <ProgressBar percent={percent} label={STOCK.fetching} />
      <Button onClick={() => qxDesktop!.shorts.stock.cancel()}>{STOCK.stop}</Button>
    </div>
  );
}
