import { useState } from 'react';
import { EFFECT_COLORS } from '#layers/effects/effect-colours.ts';
import type { LayerEffect } from '#shared/project/looks/effect-catalogue.ts';
import type { Color } from '#shared/project/project-types.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { LookGrid } from '../look-grid.tsx';
import { LookLoop } from '../look-loop.tsx';
import { EFFECT_GROUPS, type EffectGroup, tellingSecond } from './effect-groups.ts';
import styles from './effects.module.css';
import { EFFECT_GROUP_NAMES, EFFECT_NAMES, EFFECT_TEXTS } from './ko-effects.ts';

const GROUPS = Object.keys(EFFECT_GROUPS) as EffectGroup[];

export function EffectIcon({ effect, size = 48 }: { effect: string; size?: number }) {
  return (
    <img
      className={styles.effectIcon}
      src={`./looks/effects/${effect}.webp`}
      alt=""
      width={size}
      height={size}
    />
  );
}

interface EffectChoice {
  effect: LayerEffect;
  /** The colour that the effect was designed with. */
  color: Color;
}

interface EffectPickerProps {
  value: LayerEffect | null;
  onPick: (choice: EffectChoice) => void;
}

export function EffectPicker({ value, onPick }: EffectPickerProps) {
  const [group, setGroup] = useState(
    () => GROUPS.find((name) => value && EFFECT_GROUPS[name].includes(value)) ?? 'particles',
  );
  return (
    <>
      <Segmented
        label={EFFECT_TEXTS.groups}
        value={group}
        choices={GROUPS.map((name) => ({ value: name, label: EFFECT_GROUP_NAMES[name] }))}
        onChange={setGroup}
      />
      <LookGrid
        label={EFFECT_TEXTS.title}
        cards={EFFECT_GROUPS[group].map((id) => ({ id, name: EFFECT_NAMES[id] }))}
        activeId={value}
        aspect={1}
        minWidth={68}
        picture={(id) => <LookLoop src={`./looks/effects/${id}.webm#t=${tellingSecond(id)}`} />}
        onPick={(effect) => onPick({ effect, color: EFFECT_COLORS[effect] ?? 'white' })}
      />
    </>
  );
}

export function EffectField({ value, onPick }: EffectPickerProps & { value: LayerEffect }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <div className={styles.chosen}>
        <EffectIcon effect={value} />
        <strong>{EFFECT_NAMES[value]}</strong>
        <Button aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? EFFECT_TEXTS.done : EFFECT_TEXTS.change}
        </Button>
      </div>
      {isOpen && <EffectPicker value={value} onPick={onPick} />}
    </>
  );
}
