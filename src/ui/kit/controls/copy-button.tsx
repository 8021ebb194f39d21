import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, type ButtonProps } from './button.tsx';
import { type Outcome, OutcomeLine } from './form.tsx';
import { KIT } from './ko-kit.ts';

const SAID_MS = 3000;

export function CopyButton({ text, children, ...rest }: ButtonProps & { text: string }) {
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  useEffect(() => {
    if (!outcome) return;
    const timer = setTimeout(setOutcome, SAID_MS, null);
    return () => clearTimeout(timer);
  }, [outcome]);
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setOutcome({ text: KIT.copied }),
      () => setOutcome({ text: KIT.notCopied, failed: true }),
    );
  const isCopied = outcome && !outcome.failed;
  return (
    <>
      <Button
        {...rest}
        icon={isCopied ? <Check size={16} /> : <Copy size={16} />}
        aria-live="polite"
        onClick={copy}
      >
        {isCopied ? outcome.text : children}
      </Button>
      {outcome?.failed && <OutcomeLine outcome={outcome} />}
    </>
  );
}
