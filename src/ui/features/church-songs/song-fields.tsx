import { SONG_MAX } from '#ai/create/pick-song.ts';
import { Named } from '#ui/features/church-home/fields.tsx';
import { choicesOf, Select, TextField } from '#ui/kit/controls/fields.tsx';
import { TextArea } from '#ui/kit/controls/form.tsx';
import { EVENTS, FORM, KINDS, LENGTHS, MOODS, VOICES } from './ko-songs.ts';
import type { SongForm } from './song-draft.ts';
import { songs } from './song-store.ts';
import styles from './songs.module.css';

const NAMES = { kind: KINDS, event: EVENTS, mood: MOODS, voice: VOICES, length: LENGTHS };

const change = (field: keyof SongForm) => (value: string) =>
  songs.set({ typed: { ...songs.get().typed, [field]: value } });

export function SongFields({ form }: { form: SongForm }) {
  const { kind } = form;
  const choice = (field: keyof typeof NAMES) => (
    <Named name={FORM[field]}>
      <Select
        label={FORM[field]}
        value={form[field]}
        choices={choicesOf<string>(NAMES[field])}
        onChange={change(field)}
      />
    </Named>
  );
  const text = (field: 'name' | 'say' | 'theme', label: string, max: number, placeholder?: string) => (
    <Named name={label}>
      <TextField
        label={label}
        value={form[field]}
        maxLength={max}
        placeholder={placeholder}
        onChange={change(field)}
      />
    </Named>
  );
  return (
    <>
      <div className={styles.columns}>
        {choice('kind')}
        {kind === 'theme' && choice('event')}
      </div>
      {kind === 'theme' && (
        <div className={styles.columns}>
          {text('name', FORM.name, SONG_MAX.name)}
          {text('say', FORM.say, SONG_MAX.name, FORM.sayExample)}
        </div>
      )}
      {kind === 'word' && (
        <Named name={FORM.verse}>
          <TextArea
            label={FORM.verse}
            rows={3}
            value={form.verse}
            maxLength={SONG_MAX.verse}
            placeholder={FORM.verseExample}
            onChange={change('verse')}
          />
        </Named>
      )}
      {text('theme', kind === 'word' ? FORM.optionalTheme : FORM.theme, SONG_MAX.theme, FORM.themeExample)}
      <div className={styles.columns}>
        {choice('mood')}
        {choice('voice')}
      </div>
      {choice('length')}
    </>
  );
}
