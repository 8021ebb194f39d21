import type { CSSProperties } from 'react';
import { CAPTION_PALETTE_COLORS, type Color } from '#shared/project/project-types.ts';
import { Swatches } from '#ui/kit/colours/colour.tsx';
import { LOOK_TEXTS } from './ko-looks.ts';
import { faceOf } from './look-colours.ts';
import styles from './looks.module.css';

interface ColorChoicesProps {
  value: Color | undefined;
  /** Called repeatedly while the user drags in the colour field. */
  onPick: (color: Color) => void;
  /** The colour field's initial colour when there is no value. */
  fallback?: string;
  brand?: string;
}

export function ColorChoices({ value, onPick, fallback = '#ff3b30', brand }: ColorChoicesProps) {
  return (
    <div className={styles.colors}>
      {brand && (
        <button
          type="button"
          className={styles.brandColor}
          style={{ '--face': brand } as CSSProperties}
          title={LOOK_TEXTS.brandColor}
          aria-label={LOOK_TEXTS.brandColor}
          aria-pressed={value === brand}
          onClick={() => onPick(brand as Color)}
        />
      )}
      <Swatches
        value={value ?? ''}
        colors={CAPTION_PALETTE_COLORS}
        faceOf={faceOf}
        fallback={fallback}
        onPick={(color) => onPick(color as Color)}
      />
    </div>
  );
}
