import { EFFECT_COLORS } from '#layers/effects/effect-colours.ts';
import { LAYER_EFFECTS, type LayerEffect } from '#shared/project/effect-catalogue.ts';
import { ColorButton } from '#ui/features/looks/color-button.tsx';
import { designCommand, setDesign, useDesign } from '#ui/features/looks/edit-look.ts';
import { EFFECT_NAMES } from '#ui/features/looks/ko-effects.ts';
import { EMPHASIS_TEXTS } from '#ui/features/looks/ko-looks.ts';
import { LookRow } from '#ui/features/looks/look-row.tsx';
import { FieldRow, Select, Switch } from '#ui/kit/fields.tsx';
import styles from './caption.module.css';

const CHOICES: { value: LayerEffect | 'none'; label: string }[] = [
  { value: 'none', label: EMPHASIS_TEXTS.noEffect },
  ...LAYER_EFFECTS.map((value) => ({ value, label: EFFECT_NAMES[value] })),
];

/** What else happens while a word with a colour of its own is on the screen. */
export function EmphasisEffect() {
  const { emphasisBold, emphasisEffect: chosen } = useDesign();
  const pick = (effect: LayerEffect | 'none') =>
    setDesign({
      emphasisEffect: effect === 'none' ? null : { effect, color: EFFECT_COLORS[effect] ?? 'white' },
    });
  return (
    <>
      <FieldRow label={EMPHASIS_TEXTS.bold}>
        <Switch
          label={EMPHASIS_TEXTS.bold}
          on={emphasisBold === true}
          onToggle={(on) => setDesign({ emphasisBold: on || null })}
        />
      </FieldRow>
      <LookRow label={EMPHASIS_TEXTS.effect}>
        <div className={styles.line}>
          <Select
            label={EMPHASIS_TEXTS.effect}
            value={chosen?.effect ?? 'none'}
            choices={CHOICES}
            onChange={pick}
          />
          {chosen && EFFECT_COLORS[chosen.effect] && (
            <ColorButton
              label={EMPHASIS_TEXTS.effectColor}
              value={chosen.color}
              name="emphasis-effect"
              commandFor={(color) => designCommand({ emphasisEffect: { effect: chosen.effect, color } })}
            />
          )}
        </div>
      </LookRow>
    </>
  );
}
