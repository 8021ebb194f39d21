/*
 * Shows the inputs for a thumbnail's texts: a title area of several lines, then the short fields
 * in the order of `LINES`. It keeps no text itself. The values come from `text`, and each edit
 * goes to `onChange`, so the parent has to pass the changed text back.
 */
import { CARD_TITLE_MAX, PREACHER_FIELD_MAX } from '#church/thumbs/thumb-limits.ts';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { TextArea } from '#ui/kit/controls/form.tsx';
import styles from './editor/editor.module.css';
import { EDITOR } from './ko-thumbs.ts';
import type { ThumbDoc } from './thumb-doc.ts';

type Texts = ThumbDoc['text'];

const LINE_MAX = 40;
const LINES = [
  ['verse', LINE_MAX],
  ['label', LINE_MAX],
  ['name', PREACHER_FIELD_MAX],
  ['role', PREACHER_FIELD_MAX],
] as const;

export function TextFields({ text, onChange }: { text: Texts; onChange: (change: Partial<Texts>) => void }) {
  const propsOf = (field: keyof Texts) => ({
    label: EDITOR.fields[field],
    placeholder: EDITOR.examples[field],
    value: text[field],
    // Reports only the edited field, so the receiver must merge it into the other texts.
    onChange: (value: string) => onChange({ [field]: value }),
  });
  return (
    <div className={styles.fields}>
      <div data-field="title">
        <span>{EDITOR.fields.title}</span>
        <TextArea {...propsOf('title')} rows={3} maxLength={CARD_TITLE_MAX} />
      </div>
      {LINES.map(([field, maxLength]) => (
        <div key={field} data-field={field}>
          <span>{EDITOR.fields[field]}</span>
          <TextField {...propsOf(field)} maxLength={maxLength} />
        </div>
      ))}
    </div>
  );
}
