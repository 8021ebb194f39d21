import { Bold, Italic, Underline } from 'lucide-react';
import {
  getCaptionRenderMaxLineChars,
  MAX_CAPTION_LINE_CHARS,
  MIN_CAPTION_LINE_CHARS,
} from '#captions/caption-line-budget.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { designCommand, setDesign, useDesign } from '#ui/features/looks/edit-look.ts';
import { CAPTION_LOOK_TEXTS } from '#ui/features/looks/ko-looks.ts';
import { LookRow } from '#ui/features/looks/look-row.tsx';
import { LookSlider } from '#ui/features/looks/look-slider.tsx';
import { Button, IconButton } from '#ui/kit/button.tsx';
import styles from './caption.module.css';

const MARKS = [
  ['captionBold', Bold],
  ['captionItalic', Italic],
  ['captionUnderline', Underline],
] as const;

export function CaptionMarks() {
  const design = useDesign();
  return (
    <LookRow label={CAPTION_LOOK_TEXTS.marks}>
      <div className={styles.line}>
        {MARKS.map(([field, Icon]) => (
          <IconButton
            key={field}
            kind="plain"
            label={CAPTION_LOOK_TEXTS[field]}
            icon={<Icon size={15} />}
            pressed={design[field] === true}
            onClick={() => setDesign({ [field]: !design[field] || null })}
          />
        ))}
      </div>
    </LookRow>
  );
}

/** Until the user chooses one, it shows the length that the film takes by itself. */
export function LineLength() {
  const design = useDesign();
  const { layout, aspect, maxLineChars } = design;
  const chars = getCaptionRenderMaxLineChars(layout, { ...design, playRes: geometryFor(aspect).playRes });
  return (
    <>
      <LookSlider
        label={CAPTION_LOOK_TEXTS.lineLength}
        value={chars}
        min={MIN_CAPTION_LINE_CHARS}
        max={MAX_CAPTION_LINE_CHARS}
        name="caption-line-length"
        commandFor={(length) => designCommand({ maxLineChars: length })}
      >
        {CAPTION_LOOK_TEXTS.chars(chars)}
      </LookSlider>
      {maxLineChars !== undefined && (
        <Button kind="quiet" onClick={() => setDesign({ maxLineChars: null })}>
          {CAPTION_LOOK_TEXTS.autoLength}
        </Button>
      )}
    </>
  );
}
