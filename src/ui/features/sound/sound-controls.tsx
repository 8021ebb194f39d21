/*
 * Small controls that the sound views share: a button that follows the shared preview state, and a
 * slider that shows a fraction as a percentage.
 */
import { Play, Square } from 'lucide-react';
import { LookSlider, type LookSliderProps } from '#ui/editor/looks/look-slider.tsx';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { SOUND_TEXTS } from './ko-sound.ts';
import { listening } from './listening.ts';

/**
 * The button keeps no state of its own. It turns to stop when `listening` names its id, so
 * starting another preview resets it.
 */
export function ListenButton({ id, name, onToggle }: { id: string; name: string; onToggle: () => unknown }) {
  const isOn = useStore(listening, (state) => state.id === id);
  const Icon = isOn ? Square : Play;
  return (
    <IconButton
      label={isOn ? SOUND_TEXTS.stop(name) : SOUND_TEXTS.listen(name)}
      icon={<Icon size={13} fill="currentColor" />}
      pressed={isOn}
      onClick={onToggle}
    />
  );
}

interface PercentSliderProps extends Pick<LookSliderProps, 'label' | 'name' | 'value' | 'commandFor'> {
  range: readonly [min: number, max: number, step: number];
}

/**
 * Range and value are in the same unit, fractions of 1, and only the figure is converted: 0.35 is
 * shown as 35%.
 */
export function PercentSlider({ range: [min, max, step], ...slider }: PercentSliderProps) {
  return (
    <LookSlider {...slider} min={min} max={max} step={step}>
      <span className="figures">{Math.round(slider.value * 100)}%</span>
    </LookSlider>
  );
}
