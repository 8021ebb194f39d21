// A list of words that speech recognition often gets wrong, shared by all projects.
import { Plus, X } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { Answer } from '#bridge/contract.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { type Outcome, OutcomeLine, SettingRow, useAnswer } from '#ui/kit/controls/form.tsx';
import { errorText, reasonText } from '#ui/kit/words/ko-reasons.ts';
import styles from './account.module.css';
import { ACCOUNT, DICTIONARY } from './ko-account.ts';

/**
 * A function, so the bridge is looked up when it is used and not while the module loads.
 */
const dictionary = () => qxDesktop!.shorts.dictionary;
/**
 * Stays outside the component, so `useAnswer` gets the same function on each render.
 */
const readEntries = () => dictionary().list();

export function DictionaryRow() {
  const [answer, setAnswer] = useAnswer<Answer<'qx:shorts:dictionary:list'>>(readEntries);
  const [isShown, setShown] = useState(false);
  const [from, setFrom] = useState('');
  const [to, setTo] = useState('');
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  // Without a readable list there is nothing to add to, so the row stays hidden while it loads and
  // when reading fails.
  if (!answer?.ok) return null;
  const { entries, dropped } = answer;

  // The common path for adding and removing an entry. It answers whether the change was made, so
  // `add` knows if it may empty the fields. Messages about failure are set here.
  const change = async (work: () => ReturnType<ReturnType<typeof dictionary>['add']>) => {
    // A rejected call is turned into a message and null, so `change` itself doesn't reject and its
    // callers need no catch.
    const next = await work().catch((error) => {
      setOutcome({ text: errorText(error) ?? reasonText('failed'), failed: true });
      return null;
    });
    if (!next) return false;
    // Success also clears the message of an earlier failure.
    setOutcome(next.ok ? null : { text: DICTIONARY.refused(next.reason), failed: true });
    // A successful answer has the same shape as the list, so it replaces the list without another
    // read. After a refusal the old entries stay on screen.
    if (next.ok) setAnswer(next);
    return next.ok;
  };
  const add = async (event: FormEvent) => {
    // Stops the browser from submitting the form itself, which would reload the page.
    event.preventDefault();
    const [wrong, right] = [from.trim(), to.trim()];
    // Checked again on the trimmed text, so two spaces count as empty however the form was
    // submitted.
    if (!wrong || !right) return;
    if (
      !(await change(() => dictionary().add({ from: wrong, to: right, addedAt: new Date().toISOString() })))
    )
      return;
    // Reached only after a success. After a refusal the typed words stay, ready to be corrected.
    setFrom('');
    setTo('');
  };
  return (
    <>
      <SettingRow name={DICTIONARY.name} note={DICTIONARY.note(entries.length)}>
        <Button aria-expanded={isShown} onClick={() => setShown(!isShown)}>
          {isShown ? ACCOUNT.hide : ACCOUNT.show}
        </Button>
      </SettingRow>
      {isShown && (
        <div className={styles.dictionary}>
          <form onSubmit={add}>
            <TextField
              label={DICTIONARY.from}
              placeholder={DICTIONARY.from}
              maxLength={64}
              value={from}
              onChange={setFrom}
            />
            <TextField
              label={DICTIONARY.to}
              placeholder={DICTIONARY.to}
              maxLength={64}
              value={to}
              onChange={setTo}
            />
            <Button
              type="submit"
              icon={<Plus size={15} />}
              off={(!from.trim() || !to.trim()) && DICTIONARY.both}
            >
              {DICTIONARY.add}
            </Button>
          </form>
          <OutcomeLine outcome={outcome} />
          {dropped && <p>{DICTIONARY.dropped(dropped)}</p>}
          <ul>
            {entries.toReversed().map((entry) => (
              <li key={entry.from}>
                <span>{entry.from}</span>
                <strong>{entry.to}</strong>
                <IconButton
                  icon={<X size={15} />}
                  label={DICTIONARY.remove(entry.from)}
                  onClick={() => change(() => dictionary().remove({ from: entry.from }))}
                />
              </li>
            ))}
          </ul>
        </div>
      )}
    </>
  );
}
