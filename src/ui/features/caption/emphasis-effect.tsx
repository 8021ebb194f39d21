import { EFFECT_COLORS } from '#layers/effects/effect-colours.ts';
import { ColorButton } from '#ui/editor/looks/color-button.tsx';
import { designCommand, setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { EffectField } from '#ui/editor/looks/effects/effect-picker.tsx';
import { EMPHASIS_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { useLiveSettings } from '#ui/editor/looks/live-settings.ts';
import { FieldRow, Switch } from '#ui/kit/controls/fields.tsx';
import styles from './caption.module.css';

export function EmphasisEffect() {
  const { emphasisBold, emphasisEffect: chosen } = useDesign();
  const { heavierWords } = useLiveSettings().caption;
  return (
    <>
      {heavierWords && (
        <FieldRow label={EMPHASIS_TEXTS.bold}>
          <Switch
            label={EMPHASIS_TEXTS.bold}
            on={emphasisBold === true}
            onToggle={(on) => setDesign({ emphasisBold: on || null })}
          />
        </FieldRow>
      )}
      <FieldRow label={EMPHASIS_TEXTS.effect}>
        <div className={styles.line}>
          {chosen && EFFECT_COLORS[chosen.effect] && (
            <ColorButton
              label={EMPHASIS_TEXTS.effectColor}
              value={chosen.color}
              name="emphasis-effect"
              commandFor={(color) => designCommand({ emphasisEffect: { effect: chosen.effect, color } })}
            />
          )}
          <Switch
            label={EMPHASIS_TEXTS.effect}
            on={chosen !== undefined}
            onToggle={(on) =>
              setDesign({ emphasisEffect: on ? { effect: 'focus-lines', color: 'white' } : null })
            }
          />
        </div>
      </FieldRow>
      {chosen && (
        <EffectField value={chosen.effect} onPick={(emphasisEffect) => setDesign({ emphasisEffect })} />
      )}
    </>
  );
}
