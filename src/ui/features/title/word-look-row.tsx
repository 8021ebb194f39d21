import { FONT_PRESET_OPTIONS } from '#media/shorts-font-presets.ts';
import { TITLE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { Select, Slider } from '#ui/kit/controls/fields.tsx';
import styles from './title.module.css';

const FONTS = [
  { value: '', label: TITLE_TEXTS.sameFont },
  ...FONT_PRESET_OPTIONS.map(({ value, fontName }) => ({ value, label: fontName })),
];

interface WordLookRowProps {
  /** The word's size relative to its line. */
  scale: number;
  fontPreset: string | undefined;
  /** Why nothing can be changed. */
  why: string | false;
  onScale: (scale: number) => void;
  onFont: (preset: string | null) => void;
}

export function WordLookRow({ scale, fontPreset = '', why, onScale, onFont }: WordLookRowProps) {
  const disabled = why !== false;
  return (
    <div className={styles.wordLook} title={[TITLE_TEXTS.wordSizeHint, why].filter(Boolean).join(' · ')}>
      <Slider
        label={TITLE_TEXTS.wordSize}
        value={scale}
        min={0.8}
        max={1.6}
        step={0.1}
        disabled={disabled}
        onChange={(value) => onScale(Math.round(value * 10) / 10)}
      />
      <span>{TITLE_TEXTS.times(scale)}</span>
      <Select
        label={TITLE_TEXTS.wordFont}
        value={fontPreset}
        choices={FONTS}
        disabled={disabled}
        onChange={(preset) => onFont(preset || null)}
      />
    </div>
  );
}
