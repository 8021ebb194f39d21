import { type ReactNode, useState } from 'react';
import { Button } from '#ui/kit/controls/button.tsx';
import { SHELF_TEXTS } from './ko-library.ts';

const PAGE = 48;

/** Shows the first files of a long list, and more on request, because each loads a picture. */
export function Paged<Item>({
  items,
  children,
}: {
  items: readonly Item[];
  children(shown: Item[]): ReactNode;
}) {
  const [count, setCount] = useState(PAGE);
  return (
    <>
      {children(items.slice(0, count))}
      {items.length > count && (
        <Button kind="quiet" onClick={() => setCount(count + PAGE)}>
          {SHELF_TEXTS.more(Math.min(PAGE, items.length - count))}
        </Button>
      )}
    </>
  );
}
