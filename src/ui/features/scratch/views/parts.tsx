import { type ReactNode, type Ref, useEffect, useRef } from 'react';
import { useStore } from '#ui/kit/state/store.ts';
import { type Message, page } from '../flow/page-state.ts';
import styles from './scratch.module.css';

export const jpegUrl = (base64?: string) => base64 && `data:image/jpeg;base64,${base64}`;

interface SectionProps {
  title: string;
  aside?: ReactNode;
  children?: ReactNode;
  ref?: Ref<HTMLElement>;
}

export function Section({ title, aside, children, ref }: SectionProps) {
  return (
    <section ref={ref} className={styles.section} aria-label={title}>
      <header>
        <h2>{title}</h2>
        {aside && <span className="figures">{aside}</span>}
      </header>
      {children}
    </section>
  );
}

export function MessageLine({ at }: { at: Message['at'] }) {
  const message = useStore(page, (state) => state.message);
  if (message?.at !== at) return null;
  return (
    <p className={message.failed ? styles.failed : styles.note} role={message.failed ? 'alert' : 'status'}>
      {message.text}
    </p>
  );
}

/** Scrolls to the element whenever `what` changes to a new value. */
export function useScrollTo(what: unknown, block: ScrollLogicalPosition = 'start') {
  const ref = useRef<HTMLElement>(null);
  useEffect(() => {
    if (what) ref.current?.scrollIntoView({ block });
  }, [what, block]);
  return ref;
}
