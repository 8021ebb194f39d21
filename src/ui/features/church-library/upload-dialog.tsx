import { holds } from '#ai/create/field-rules.ts';
import { LIBRARY_TITLE_MAX, type LibraryUploadForm } from '#church/library/requests.ts';
import { Named } from '#ui/features/church-home/fields.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { choicesOf, NumberInput, Select, TextField } from '#ui/kit/controls/fields.tsx';
import { Check } from '#ui/kit/controls/form.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { SEASONS, SHELF, SLOTS, UPLOAD } from './ko-library.ts';
import styles from './library.module.css';
import { libraryJob, uploadVideo } from './library-job.ts';

const change = (fields: Partial<LibraryUploadForm>) =>
  libraryJob.set({ form: { ...libraryJob.get().form, ...fields } });

export function UploadDialog({ onClose }: { onClose: () => void }) {
  const form = useStore(libraryJob, (state) => state.form);
  const start = () => {
    void uploadVideo();
    onClose();
  };
  return (
    <Dialog
      title={UPLOAD.title}
      wide
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{SHELF.cancel}</Button>
          <Button
            kind="main"
            off={!holds(form.title.trim(), LIBRARY_TITLE_MAX) && UPLOAD.needsTitle}
            onClick={start}
          >
            {UPLOAD.pick}
          </Button>
        </>
      }
    >
      <p>{UPLOAD.hint}</p>
      <div className={styles.form}>
        <Named name={UPLOAD.name}>
          <TextField
            label={UPLOAD.name}
            data-start
            value={form.title}
            maxLength={LIBRARY_TITLE_MAX}
            onChange={(title) => change({ title })}
          />
        </Named>
        <div className={styles.columns}>
          <Named name={SHELF.season}>
            <Select
              label={SHELF.season}
              value={form.season}
              choices={choicesOf(SEASONS)}
              onChange={(season) => change({ season })}
            />
          </Named>
          <Named name={SHELF.slot}>
            <Select
              label={SHELF.slot}
              value={form.slot}
              choices={choicesOf(SLOTS)}
              onChange={(slot) => change({ slot })}
            />
          </Named>
          <Named name={UPLOAD.sort}>
            <NumberInput
              label={UPLOAD.sort}
              value={form.sort}
              step={1}
              onSend={(sort) => change({ sort: Math.round(sort) })}
            />
          </Named>
        </div>
        <Check checked={form.keepOriginal} onChange={(keepOriginal) => change({ keepOriginal })}>
          {UPLOAD.keepOriginal}
        </Check>
      </div>
    </Dialog>
  );
}
