import { useState } from 'react';
import type { LibraryCard, LibraryRow } from '#church/library/requests.ts';
import { asRecord } from '#shared/record.ts';
import { useChurch } from '#ui/features/church-home/church-store.ts';
import { Named } from '#ui/features/church-home/fields.tsx';
import { MarkChoices } from '#ui/features/church-home/mark-choices.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { Check } from '#ui/kit/controls/form.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { CARD, SHELF } from './ko-library.ts';
import styles from './library.module.css';
import { downloadVideo } from './library-job.ts';

/** Remembers the two lines that aren't part of the church's profile. */
const LINES_KEY = 'qx-church-library-lines';
const MAX_LINE = 40;

function keptLines(): Partial<LibraryCard> {
  const { message, contact } = asRecord(readKept(LINES_KEY)) ?? {};
  return typeof message === 'string' && typeof contact === 'string' ? { message, contact } : {};
}

/** Name and logo come from the profile, even when it loads late, unless the user has changed them. */
export function CardDialog({ row, onClose }: { row: LibraryRow; onClose: () => void }) {
  const { church, marks } = useChurch();
  const [typed, setTyped] = useState(keptLines);
  const card = {
    name: church?.name ?? '',
    message: '',
    contact: '',
    markPath: church?.mark?.path ?? null,
    ...typed,
  };
  const change = (fields: Partial<LibraryCard>) => setTyped({ ...typed, ...fields });
  const get = () => {
    writeKept(LINES_KEY, { message: card.message, contact: card.contact });
    void downloadVideo(row.title, { id: row.id, kind: 'named', card });
    onClose();
  };
  const line = (field: 'name' | 'message' | 'contact', placeholder?: string) => (
    <Named name={CARD[field]}>
      <TextField
        label={CARD[field]}
        value={card[field]}
        placeholder={placeholder}
        maxLength={MAX_LINE}
        data-start={field === 'name' || undefined}
        onChange={(text) => change({ [field]: text })}
      />
    </Named>
  );
  return (
    <Dialog
      title={CARD.title}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{SHELF.cancel}</Button>
          <Button kind="main" off={!card.name.trim() && CARD.needsName} onClick={get}>
            {CARD.get}
          </Button>
        </>
      }
    >
      <p>{CARD.hint(row.title)}</p>
      <div className={styles.form}>
        {line('name')}
        {line('message', CARD.messageExample)}
        {line('contact', CARD.contactExample)}
        <Check
          checked={card.markPath !== null}
          onChange={(isOn) => change({ markPath: (isOn && (church?.mark ?? marks[0])?.path) || null })}
        >
          {CARD.withMark}
        </Check>
        <MarkChoices chosen={card.markPath ?? undefined} onPick={(markPath) => change({ markPath })} />
      </div>
    </Dialog>
  );
}
