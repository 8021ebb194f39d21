import type { CSSProperties } from 'react';
import { GROUP_ANIMATIONS } from '#captions/caption-karaoke/catalogue.ts';
import type { CaptionStyle, Design } from '#shared/project/project-types.ts';
import { captionSampleLook } from '#ui/features/looks/caption-presets.ts';
import { CAPTION_LOOK_TEXTS } from '#ui/features/looks/ko-looks.ts';
import { faceOf } from '#ui/features/looks/look-colours.ts';
import styles from './caption-preset-sample.module.css';

interface CaptionPresetSampleProps {
  style?: CaptionStyle;
  color?: string;
  animation?: string;
  /** What the caption looks like besides; its layout and background are hinted at. */
  design?: Design;
  sample?: string;
  align?: 'left' | 'right';
  italic?: boolean;
  underline?: boolean;
  spacing?: number;
}

/** A caption drawn by the page. It moves while the pointer is over the button that it stands on. */
export function CaptionPresetSample({
  design = {},
  style = design.captionStyle ?? 'outline',
  color = 'white',
  animation = 'none',
  sample = CAPTION_LOOK_TEXTS.sample,
  align,
  italic,
  underline,
  spacing = 0,
}: CaptionPresetSampleProps) {
  const { stroke, shadow } = captionSampleLook(design);
  const words = sample.split(' ');
  const text: CSSProperties = {
    textAlign: align,
    fontStyle: italic ? 'italic' : undefined,
    textDecoration: underline ? 'underline' : undefined,
    letterSpacing: spacing ? `${Math.round(spacing / 2)}px` : undefined,
    WebkitTextStroke: stroke && `${stroke.width}px ${faceOf(stroke.color)}`,
    textShadow: shadow && `${shadow.x}px ${shadow.y}px ${shadow.blur}px ${faceOf(shadow.color)}`,
  };
  const moves = GROUP_ANIMATIONS.has(animation as never) || animation === 'box-line' ? 'line' : 'words';
  return (
    <span
      className={styles.sample}
      data-layout={design.layout}
      data-background={design.captionBackground}
      data-style={style}
      data-motion={animation}
      data-moves={moves}
      style={
        {
          '--words': words.length,
          '--text': faceOf(color),
          '--lit': faceOf(design.captionAnimationColor ?? 'yellow'),
        } as CSSProperties
      }
    >
      <span className={styles.text} style={text}>
        {words.map((word, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: words have no other name
          <span key={index} style={{ '--word': index } as CSSProperties}>
            {word}
          </span>
        ))}
      </span>
    </span>
  );
}
