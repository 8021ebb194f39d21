/*
 * Shows the panel for sound effects: a browser of the catalog above, the clip's own effects below.
 * The browser keeps its category and search text to itself and adds an effect at the playhead. The
 * lower list is drawn from the clip's design, so it follows each change made there, be it an added
 * effect, a removed one or a new volume.
 */
import { Plus, Search, X } from 'lucide-react';
import { useState } from 'react';
import { timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { SFX_CATALOG, SFX_CATEGORIES } from '#media/sfx-catalog.ts';
import { searchKey } from '#shared/letters.ts';
import { MAX_SFX_VOLUME, MIN_SFX_VOLUME } from '#shared/project/editor-limits.ts';
import { clockText } from '#shared/time-text.ts';
import { designCommand } from '#ui/editor/looks/edit-look.ts';
import { useClip } from '#ui/editor/project/editor-store.ts';
import { sfxUrl } from '#ui/features/stage/beside/sound-effects.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { Select, TextField } from '#ui/kit/controls/fields.tsx';
import { PanelSection, PanelState } from '#ui/kit/controls/panel.tsx';
import { addEffect, cuesOn, removeEffect } from './effect-cues.ts';
import { EFFECT_TEXTS } from './ko-sound.ts';
import { toggleListening } from './listening.ts';
import styles from './sound.module.css';
import { ListenButton, PercentSlider } from './sound-controls.tsx';

const CATEGORIES = SFX_CATEGORIES.map(({ id, label }) => ({ value: id, label }));

/** The clip's own effects are listed below, so that the buttons don't move when one is added. */
export function EffectsView() {
  return (
    <>
      <EffectBrowser />
      <ClipEffects />
    </>
  );
}

/**
 * Preview and adding are separate: the listen button toggles playback by the effect's id, and the
 * plus button puts the effect into the clip. When the clip is full, addEffect reports that itself,
 * so its result isn't needed here.
 */
function EffectBrowser() {
  // Needs at least one category in the catalog.
  const [category, setCategory] = useState(CATEGORIES[0]!.value);
  const [typed, setTyped] = useState('');
  const query = searchKey(typed);
  // A search covers all categories and ignores the chosen one. Without a search text, the category
  // decides.
  const shown = SFX_CATALOG.filter((entry) =>
    query ? searchKey(entry.label).includes(query) : entry.category === category,
  );
  return (
    <PanelSection title={EFFECT_TEXTS.browser}>
      <div className={styles.pair}>
        <Select
          label={EFFECT_TEXTS.category}
          value={category}
          choices={CATEGORIES}
          onChange={(value) => {
            setCategory(value);
            // Left in place, the search text would keep overriding the category that was just
            // picked.
            setTyped('');
          }}
        />
        <TextField
          label={EFFECT_TEXTS.search}
          placeholder={EFFECT_TEXTS.search}
          icon={<Search size={15} />}
          value={typed}
          onChange={setTyped}
        />
      </div>
      <ul className={styles.pair} aria-label={EFFECT_TEXTS.browser}>
        {shown.map(({ id, label }) => (
          <li key={id} className={styles.effect}>
            <ListenButton id={id} name={label} onToggle={() => toggleListening(id, () => sfxUrl(id))} />
            <span title={label}>{label}</span>
            <IconButton
              label={EFFECT_TEXTS.add(label)}
              icon={<Plus size={15} />}
              onClick={() => addEffect(id)}
            />
          </li>
        ))}
      </ul>
      {shown.length > 0 ? (
        <p className={styles.note}>{EFFECT_TEXTS.hint}</p>
      ) : (
        <PanelState kind="empty" title={EFFECT_TEXTS.nothing} />
      )}
    </PanelSection>
  );
}

/**
 * A cue without a volume shows as 1. A volume change replaces just that cue in a copied list,
 * again by reference, so the cues have to come from the same `sfx` array that the command maps
 * over. The id in the slider's name keeps the sliders apart.
 */
function ClipEffects() {
  const clip = useClip();
  const { sfx = [] } = clip.design;
  // Hides the whole section, title included, when there is nothing to list.
  if (sfx.length === 0) return null;
  return (
    <PanelSection title={EFFECT_TEXTS.own} aside={sfx.length}>
      {cuesOn(sfx, timelineAxis(clip, 'output')).map(({ id, cue, label, position, outside }) => (
        <div key={id} className={styles.cue}>
          <small className="figures">{outside ? EFFECT_TEXTS.cutAway : clockText(position)}</small>
          <PercentSlider
            label={label}
            name={`effect-volume:${id}`}
            value={cue.volume ?? 1}
            range={[MIN_SFX_VOLUME, MAX_SFX_VOLUME, 0.05]}
            commandFor={(volume) =>
              designCommand({ sfx: sfx.map((each) => (each === cue ? { ...cue, volume } : each)) })
            }
          />
          <IconButton
            label={EFFECT_TEXTS.remove(label)}
            icon={<X size={15} />}
            onClick={() => removeEffect(cue)}
          />
        </div>
      ))}
    </PanelSection>
  );
}
