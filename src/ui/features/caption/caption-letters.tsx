import {
  getCaptionRenderMaxLineChars,
  MAX_CAPTION_LINE_CHARS,
  MIN_CAPTION_LINE_CHARS,
} from '#captions/caption-line-budget.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { designCommand, setDesign, useDesign } from '#ui/features/looks/edit-look.ts';
import { CAPTION_LOOK_TEXTS } from '#ui/features/looks/ko-looks.ts';
import { LetterMarks } from '#ui/features/looks/letter-marks.tsx';
import { LookSlider } from '#ui/features/looks/look-slider.tsx';
import { Button } from '#ui/kit/button.tsx';

const FIELDS = { bold: 'captionBold', italic: 'captionItalic', underline: 'captionUnderline' } as const;

export function CaptionMarks() {
  const design = useDesign();
  return (
    <LetterMarks
      isOn={(mark) => design[FIELDS[mark]] === true}
      onToggle={(mark, on) => setDesign({ [FIELDS[mark]]: on || null })}
    />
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
