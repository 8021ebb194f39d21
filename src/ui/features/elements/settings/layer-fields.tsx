import { type Ref, useState } from 'react';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import type { Color, Layer } from '#shared/project/project-types.ts';
import { ColorChoices } from '#ui/editor/looks/color-choices.tsx';
import { useDesign, useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { faceOf } from '#ui/editor/looks/look-colours.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { LookSlider, type LookSliderProps } from '#ui/editor/looks/look-slider.tsx';
import { FieldRow, Select, Switch } from '#ui/kit/controls/fields.tsx';
import { percentText } from '#ui/kit/words/count-text.ts';
import styles from '../elements.module.css';
import { layerCommand, updateLayer } from '../insert-layers.ts';
import { ELEMENT_TEXTS } from '../ko-elements.ts';

interface LayerSliderProps extends Omit<LookSliderProps, 'name' | 'commandFor'> {
  layer: Layer;
  patchFor: (value: number) => Patch<Layer>;
}

export function LayerSlider({ layer, patchFor, ...slider }: LayerSliderProps) {
  return (
    <LookSlider
      {...slider}
      name={`layer:${layer.id}:${slider.label}`}
      commandFor={(value) => layerCommand(layer, patchFor(value))}
    />
  );
}

export function OpacitySlider({ layer }: { layer: Layer & { opacity?: number } }) {
  const { opacity = 1 } = layer;
  return (
    <LayerSlider
      layer={layer}
      label={ELEMENT_TEXTS.opacity}
      value={opacity}
      min={0.1}
      max={1}
      step={0.05}
      patchFor={(next) => ({ opacity: next })}
    >
      {percentText(opacity)}
    </LayerSlider>
  );
}

/** A switch for a field that is either true or missing. */
export function FlagRow<Own extends Layer>({
  layer,
  field,
  label,
}: {
  layer: Own;
  field: keyof Own;
  label: string;
}) {
  return (
    <FieldRow label={label}>
      <Switch
        label={label}
        on={layer[field] === true}
        onToggle={(on) => updateLayer(layer, { [field]: on || null })}
      />
    </FieldRow>
  );
}

interface SelectRowProps<Value extends string> {
  label: string;
  /** The choice `none` means that the field is missing. */
  names: Partial<Record<Value | 'none', string>>;
  value: Value | null | undefined;
  onPick: (value: Value | null) => void;
}

export function SelectRow<Value extends string>({ label, names, value, onPick }: SelectRowProps<Value>) {
  return (
    <LookRow label={label}>
      <Select<string>
        label={label}
        value={value ?? 'none'}
        choices={Object.entries(names).map(([id, name]) => ({ value: id, label: name as string }))}
        onChange={(id) => onPick(id === 'none' ? null : (id as Value))}
      />
    </LookRow>
  );
}

interface ColorRowProps {
  label: string;
  value: Color;
  commandFor: (color: Color) => EditCommand;
}

export function ColorRow({ label, value, commandFor }: ColorRowProps) {
  const steps = useEditSteps();
  const { brand } = useDesign();
  return (
    <div onPointerDownCapture={steps.begin} onPointerUpCapture={steps.begin}>
      <LookRow label={label}>
        <ColorChoices
          value={value}
          fallback={faceOf(value)}
          brand={brand?.color}
          onPick={(color) => steps.send(commandFor(color), `color:${label}`)}
        />
      </LookRow>
    </div>
  );
}

interface LinesFieldProps {
  label: string;
  value: string;
  placeholder?: string;
  /** Returns the value to store for a typed text; empty when it can't be stored. */
  stored: (typed: string) => string;
  onChange: (typed: string) => void;
  ref?: Ref<HTMLTextAreaElement>;
}

/**
 * Keeps showing exactly what the user types, even empty lines that aren't stored, until the value changes elsewhere.
 */
export function LinesField({ label, value, placeholder, stored, onChange, ref }: LinesFieldProps) {
  const [draft, setDraft] = useState<{ typed: string; standsFor: string } | null>(null);
  const text = draft?.standsFor === value ? draft.typed : value;
  return (
    <textarea
      ref={ref}
      className={styles.lines}
      aria-label={label}
      placeholder={placeholder}
      spellCheck={false}
      rows={Math.max(2, Math.min(6, text.split('\n').length + 1))}
      value={text}
      onChange={({ target: { value: typed } }) => {
        setDraft({ typed, standsFor: stored(typed) || value });
        onChange(typed);
      }}
      onBlur={() => setDraft(null)}
    />
  );
}
