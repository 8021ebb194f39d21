import { useMemo } from 'react';
import { EFFECT_COLORS } from '#layers/effects/effect-colours.ts';
import { effectRunsOutAt } from '#layers/effects/effect-events.ts';
import { EFFECT_LAPS } from '#layers/effects/effect-tune.ts';
import { playedFromJoined } from '#shared/clocks.ts';
import { MAX_EFFECT_RATE, MIN_EFFECT_RATE } from '#shared/project/layers/layer-kinds.ts';
import { clipSpeed, type EffectLayer } from '#shared/project/project-types.ts';
import { EffectField, EffectPicker } from '#ui/editor/looks/effects/effect-picker.tsx';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import styles from '../elements.module.css';
import { insertEffect, layerCommand, updateLayer } from '../insert-layers.ts';
import { BLEND_NAMES, EFFECT_TEXTS } from '../ko-elements.ts';
import { ColorRow, FlagRow, LayerSlider, OpacitySlider, SelectRow } from './layer-fields.tsx';

export function NewEffectPicker() {
  return (
    <div className={styles.block}>
      <EffectPicker value={null} onPick={insertEffect} />
    </div>
  );
}

export function EffectSettings({ layer }: { layer: EffectLayer }) {
  const { effect, rate = 1 } = layer;
  const speed = useEditor(({ clip }) => clipSpeed(clip!));
  const end = useMemo(() => effectRunsOutAt(layer), [layer]);
  return (
    <div className={styles.block}>
      <EffectField value={effect} onPick={(choice) => updateLayer(layer, choice)} />
      {end !== null && (
        <p className={styles.warning} role="status">
          {EFFECT_TEXTS.runsOut(Math.round(playedFromJoined(end - layer.from, speed)))}
        </p>
      )}
      {effect in EFFECT_COLORS && (
        <ColorRow
          label={EFFECT_TEXTS.color}
          value={layer.color ?? 'white'}
          commandFor={(color) => layerCommand(layer, { color })}
        />
      )}
      <SelectRow
        label={EFFECT_TEXTS.blend}
        names={BLEND_NAMES}
        value={layer.blend}
        onPick={(blend) => updateLayer(layer, { blend })}
      />
      <OpacitySlider layer={layer} />
      <LayerSlider
        layer={layer}
        label={EFFECT_TEXTS.rate}
        value={rate}
        min={MIN_EFFECT_RATE}
        max={MAX_EFFECT_RATE}
        step={0.1}
        patchFor={(next) => ({ rate: next === 1 ? null : next })}
      >
        {rate.toFixed(1)}×
      </LayerSlider>
      {effect in EFFECT_LAPS && <FlagRow layer={layer} field="loop" label={EFFECT_TEXTS.loop} />}
    </div>
  );
}
