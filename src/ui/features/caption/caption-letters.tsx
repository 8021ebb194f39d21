import { isDarkTextColor } from '#ass/ass-colour.ts';
import { textRoomOf } from '#editing/place/text-room.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import {
  MAX_CAPTION_LINE_CHARS,
  MAX_CAPTION_OUTLINE,
  MIN_CAPTION_LINE_CHARS,
} from '#shared/project/editor-limits.ts';
import { captionLineChars } from '#subtitles/style/caption-width.ts';
import { isBoxedCaption } from '#subtitles/style/text-style.ts';
import { EdgeFields } from '#ui/editor/looks/edge-fields.tsx';
import { designCommand, setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { CAPTION_LOOK_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LetterMarks } from '#ui/editor/looks/letter-marks.tsx';
import { useLiveSettings } from '#ui/editor/looks/live-settings.ts';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import { useClip } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';

const FIELDS = { bold: 'captionBold', italic: 'captionItalic', underline: 'captionUnderline' } as const;

export function CaptionMarks() {
  const design = useDesign();
  return (
    <LetterMarks
      hasBold={useLiveSettings().caption.bold}
      isOn={(mark) => design[FIELDS[mark]] === true}
      onToggle={(mark, on) => setDesign({ [FIELDS[mark]]: on || null })}
    />
  );
}

const STRAIGHT_DOWN = { blur: 0, angle: 90 };

/** Outline settings. Captions in a box have no outline of their own. */
export function CaptionEdges() {
  const design = useDesign();
  const { captionOutlines: [outline, ...rings] = [], captionShadow: shadow } = design;
  const { background } = useLiveSettings().caption;
  if (background && isBoxedCaption(design)) return null;
  return (
    <>
      <EdgeFields
        kind="outline"
        edge={outline && { color: outline.color, size: outline.width }}
        first={{ color: isDarkTextColor(design.captionColor) ? 'white' : 'ink', size: 4 }}
        max={MAX_CAPTION_OUTLINE}
        name="caption"
        commandFor={(edge) =>
          designCommand({ captionOutlines: edge && [{ color: edge.color, width: edge.size }, ...rings] })
        }
      />
      <EdgeFields
        kind="shadow"
        edge={shadow && { color: shadow.color, size: shadow.depth }}
        first={{ color: 'ink', size: 6 }}
        max={20}
        name="caption"
        commandFor={(edge) =>
          designCommand({
            captionShadow: edge && { ...STRAIGHT_DOWN, ...shadow, color: edge.color, depth: edge.size },
          })
        }
      />
    </>
  );
}

/** Sets the line length. Until the user chooses one, it shows the automatic length. */
export function LineLength() {
  const design = useDesign();
  const { layout, aspect, maxLineChars } = design;
  const look = { ...design, playRes: geometryFor(aspect).playRes, squareRoom: textRoomOf(useClip()) };
  const chars = captionLineChars(layout, look);
  return (
    <>
      <LookSlider
        label={CAPTION_LOOK_TEXTS.lineLength}
        value={chars}
        min={MIN_CAPTION_LINE_CHARS}
        max={captionLineChars(layout, { ...look, maxLineChars: MAX_CAPTION_LINE_CHARS })}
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
