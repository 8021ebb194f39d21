import { useState } from 'react';
import { Button, type ButtonProps } from '#ui/kit/controls/button.tsx';

/** A button that is busy until its work has ended. Adding a large video takes a while after its dialog has closed. */
export function BusyButton({ run, ...props }: ButtonProps & { run(): Promise<unknown> }) {
  const [busy, setBusy] = useState(false);
  const press = () => {
    setBusy(true);
    void run().finally(() => setBusy(false));
  };
  return <Button {...props} busy={busy} onClick={press} />;
}
