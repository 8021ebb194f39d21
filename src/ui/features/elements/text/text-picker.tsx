import { type FormEvent, useState } from 'react';
import { TEXT_PRESET_LOOKS, textLookPreset } from '#editing/layers/text-styles.ts';
import { useDesign } from '#ui/editor/looks/edit-look.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import styles from '../elements.module.css';
import { addTextLayer, insertBrandName, insertTextPreset } from '../insert-layers.ts';
import { PRESET_NAMES, TEXT_TEXTS } from '../ko-elements.ts';
import { SavedStyleChips, StyleChip } from './style-chips.tsx';

export function TextPicker() {
  const [typed, setTyped] = useState('');
  const hasBrandName = useDesign().layers?.some(({ brandRow }) => brandRow?.part === 'name');
  const add = (event: FormEvent) => {
    event.preventDefault();
    addTextLayer(typed);
  };
  return (
    <>
      <div className={styles.block}>
        <form className={styles.form} onSubmit={add}>
          <TextField
            autoFocus
            label={TEXT_TEXTS.field}
            placeholder={TEXT_TEXTS.field}
            value={typed}
            onChange={setTyped}
          />
          <Button type="submit">{TEXT_TEXTS.put}</Button>
        </form>
      </div>
      <PanelSection title={TEXT_TEXTS.presets}>
        <div className={styles.styleChips}>
          {TEXT_PRESET_LOOKS.map((look) => (
            <StyleChip
              key={look}
              name={PRESET_NAMES[look]}
              look={textLookPreset(look)}
              onPick={() => insertTextPreset(textLookPreset(look), typed)}
            />
          ))}
          {!hasBrandName && (
            <StyleChip name={TEXT_TEXTS.brand} look={{ bold: true }} onPick={() => insertBrandName(typed)} />
          )}
        </div>
      </PanelSection>
      <PanelSection title={TEXT_TEXTS.mine}>
        <SavedStyleChips onPick={(look) => addTextLayer(typed, look)} />
      </PanelSection>
    </>
  );
}
