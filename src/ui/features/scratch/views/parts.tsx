import { type ReactNode, type Ref, useEffect, useRef } from 'react';
import type { Outcome } from '#ui/kit/controls/form.tsx';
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

/** `coming` is said of what comes without another press, unless there is a message. */
export function MessageLine({ at, coming }: { at: Message['at']; coming?: string | false }) {
  const told = useStore(page, ({ message }) => (message?.at === at ? message : null));
  const message: Outcome | null = told ?? (coming ? { text: coming } : null);
  const ref = useScrollTo<HTMLParagraphElement>(told, 'nearest');
  if (!message) return null;
  return (
    <p
      ref={ref}
      className={message.failed ? styles.failed : styles.note}
      role={message.failed ? 'alert' : 'status'}
    >
      {message.text}
    </p>
  );
}

/** Scrolls to the element whenever `what` changes to a new value. */
export function useScrollTo<Part extends HTMLElement>(what: unknown, block: ScrollLogicalPosition = 'start') {
  const ref = useRef<Part>(null);
  useEffect(() => {
    if (what) ref.current?.scrollIntoView({ block });
  }, [what, block]);
  return ref;
}
