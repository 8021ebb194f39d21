/*
 * Shows the two consent ticks and the links to the policy pages. The parent owns the ticks and
 * gets a whole new object on each change, while a failed attempt to open a page is remembered
 * here.
 */
import { useState } from 'react';
import { TERMS } from '#ui/account/ko-sign-in.ts';
import { Check, OutcomeLine } from '#ui/kit/controls/form.tsx';
import styles from './sign-in.module.css';

export const NOTHING_TICKED = { terms: false, adult: false };
type Ticks = typeof NOTHING_TICKED;

export function PolicyLinks() {
  const [hasFailed, setFailed] = useState(false);
  // A rejected call becomes null and so counts as not opened, like an answer without ok. A later
  // success clears the message.
  const open = async (page: 'openTerms' | 'openPrivacy') =>
    setFailed(!(await qxDesktop!.shorts[page]().catch(() => null))?.ok);
  return (
    <div className={styles.links}>
      <button type="button" onClick={() => open('openTerms')}>
        {TERMS.terms}
      </button>
      <button type="button" onClick={() => open('openPrivacy')}>
        {TERMS.privacy}
      </button>
      <OutcomeLine outcome={hasFailed ? { text: TERMS.notOpened, failed: true } : null} />
    </div>
  );
}

/**
 * Copying the old ticks keeps the other one as it was when one changes.
 */
export function TermsLines({ ticks, onChange }: { ticks: Ticks; onChange: (ticks: Ticks) => void }) {
  return (
    <div className={styles.terms}>
      <Check checked={ticks.terms} onChange={(terms) => onChange({ ...ticks, terms })}>
        {TERMS.agree}
      </Check>
      <Check checked={ticks.adult} onChange={(adult) => onChange({ ...ticks, adult })}>
        {TERMS.adult}
      </Check>
      <PolicyLinks />
    </div>
  );
}
