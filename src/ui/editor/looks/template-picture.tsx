import { useEffect, useRef, useState } from 'react';
import { LookLoop } from './look-loop.tsx';

/** Shows a template's still, which moves while the card has the pointer or the focus. */
export function TemplatePicture({ id }: { id: string }) {
  const [isAimedAt, setAimedAt] = useState(false);
  const still = useRef<HTMLImageElement>(null);
  useEffect(() => {
    const card = still.current!.closest('button')!;
    const hand = new AbortController();
    const aim = (isOn: boolean) => () => setAimedAt(isOn);
    for (const name of ['pointerenter', 'focus']) card.addEventListener(name, aim(true), hand);
    for (const name of ['pointerleave', 'blur']) card.addEventListener(name, aim(false), hand);
    return () => hand.abort();
  }, []);
  const file = `./looks/templates/${id.replace('builtin-', '')}`;
  return (
    <>
      <img ref={still} src={`${file}.webp`} alt="" draggable={false} />
      {isAimedAt && <LookLoop src={`${file}.webm`} />}
    </>
  );
}
