/*
 * Lets the user choose which videos of a scanned folder to add to the library. It is open for as
 * long as the store holds a scan: cancelling clears the scan here, and adding leaves that to the
 * library, which clears it when the work ends.
 */
import { useState } from 'react';
import { Button } from '#ui/kit/controls/button.tsx';
import { Check } from '#ui/kit/controls/form.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { IMPORT } from './ko-export-library.ts';
import styles from './library.module.css';
import type { Library, Scan } from './use-library.ts';

export function ImportDialog({ scan, library }: { scan: Scan; library: Library }) {
  // Known candidates are listed without a checkbox, so chosen holds only tokens from fresh. That
  // is why comparing the two lengths is enough for the "all" box: with 5 candidates of which 2 are
  // known, it is ticked at 3 chosen.
  const fresh = scan.candidates.filter(({ known }) => !known).map(({ token }) => token);
  const [chosen, setChosen] = useState(fresh);
  const [isAdding, setAdding] = useState(false);
  const close = () => library.store.set({ scan: null });
  const add = () => {
    // This isn't set back to false, because library.add clears the scan even after a failed call,
    // and that removes the dialog.
    setAdding(true);
    void library.add(chosen);
  };
  const actions = (
    <>
      {!isAdding && <Button onClick={close}>{IMPORT.cancel}</Button>}
      <Button kind="main" data-start busy={isAdding} off={chosen.length === 0 && IMPORT.addOff} onClick={add}>
        {IMPORT.add(chosen.length)}
      </Button>
    </>
  );
  return (
    <Dialog title={IMPORT.title(scan.folderName)} wide onClose={close} actions={actions}>
      <p>
        {IMPORT.lead} {scan.more && IMPORT.more}
      </p>
      <ul className={styles.candidates}>
        {fresh.length > 1 && (
          <li>
            <Check checked={chosen.length === fresh.length} onChange={(all) => setChosen(all ? fresh : [])}>
              {IMPORT.all}
            </Check>
          </li>
        )}
        {scan.candidates.map(({ token, name, size, known }) => (
          <li key={token}>
            {known ? (
              <span className={styles.known}>{name}</span>
            ) : (
              <Check
                checked={chosen.includes(token)}
                onChange={(isOn) =>
                  setChosen(isOn ? [...chosen, token] : chosen.filter((other) => other !== token))
                }
              >
                {name}
              </Check>
            )}
            <small className="figures">{known ? IMPORT.known : sizeText(size)}</small>
          </li>
        ))}
      </ul>
    </Dialog>
  );
}
