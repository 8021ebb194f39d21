import type { CSSProperties } from 'react';
import type { CaptionAnimation } from '#shared/project/captions/caption-animations.ts';
import type { Design } from '#shared/project/project-types.ts';
import { captionSampleLook } from '#ui/editor/looks/caption-presets.ts';
import { CAPTION_LOOK_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { faceOf } from '#ui/editor/looks/look-colours.ts';
import styles from './caption-preset-sample.module.css';

interface CaptionPresetSampleProps {
  color: string | undefined;
  animation: CaptionAnimation;
  /** The other design settings of the caption. The background is only suggested. */
  design: Design;
}

/** The part of the sample that an animation highlights at rest, and the keyframes for its words or its line. */
interface MotionSample {
  rest?: 'lit-word' | 'marked-word' | 'marked-line' | 'glow' | 'large' | 'faint-word' | 'low-word';
  keyframes?: 'light' | 'pop' | 'bounce' | 'fade' | 'rise' | 'stretch' | 'mark';
  moves?: 'line';
}

export const SAMPLES: Record<CaptionAnimation, MotionSample> = {
  none: {},
  karaoke: { rest: 'lit-word', keyframes: 'light' },
  pop: { rest: 'large', keyframes: 'pop' },
  box: { rest: 'marked-word', keyframes: 'mark' },
  bounce: { keyframes: 'bounce' },
  'fade-in': { keyframes: 'fade' },
  neon: { rest: 'glow', keyframes: 'light' },
  'slide-up': { keyframes: 'rise', moves: 'line' },
  'fade-in-group': { keyframes: 'fade', moves: 'line' },
  'pop-group': { rest: 'large', keyframes: 'pop', moves: 'line' },
  'slide-up-group': { keyframes: 'rise', moves: 'line' },
  'stretch-group': { keyframes: 'stretch', moves: 'line' },
  typing: { rest: 'faint-word', keyframes: 'fade' },
  'karaoke-bounce': { rest: 'lit-word', keyframes: 'bounce' },
  elevate: { rest: 'low-word', keyframes: 'rise' },
  'highlight-stream': { rest: 'marked-word', keyframes: 'mark' },
  'box-line': { rest: 'marked-line', keyframes: 'fade', moves: 'line' },
  'bounce-group': { keyframes: 'bounce', moves: 'line' },
  'elevate-group': { keyframes: 'rise', moves: 'line' },
};

/** A sample caption drawn with CSS. It moves while the pointer is over its button. */
export function CaptionPresetSample({ design, color = 'white', animation }: CaptionPresetSampleProps) {
  const { stroke, shadow } = captionSampleLook(design);
  const words = CAPTION_LOOK_TEXTS.sample.split(' ');
  const text: CSSProperties = {
    WebkitTextStroke: stroke && `${stroke.width}px ${faceOf(stroke.color)}`,
    textShadow: shadow && `${shadow.x}px ${shadow.y}px ${shadow.blur}px ${faceOf(shadow.color)}`,
  };
  const { rest, keyframes, moves = 'words' } = SAMPLES[animation];
  return (
    <span
      className={styles.sample}
      data-background={design.captionBackground}
      data-style={design.captionStyle ?? 'outline'}
      data-rest={rest}
      data-moves={moves}
      style={
        {
          '--words': words.length,
          // The build renames keyframes, so their name must come from the CSS module.
          '--motion': keyframes && styles[keyframes],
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
