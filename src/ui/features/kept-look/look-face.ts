// What a look does to pictures and letters, for faces that the page draws by itself.
import type { CSSProperties } from 'react';
import { getCanvasBackgroundColor } from '#ass/ass-colour.ts';
import { getCaptionFontMetrics } from '#captions/caption-font-table.ts';
import { isPadLayout } from '#geometry/aspects.ts';
import { getShortsFontConfig } from '#media/shorts-font-presets.ts';
import type { TemplateDesign } from '#shared/project/looks/templates.ts';
import type { Stroke, TitleBlock } from '#shared/project/project-types.ts';
import { captionBackgroundOf } from '#ui/editor/looks/caption-presets.ts';
import { faceOf } from '#ui/editor/looks/look-colours.ts';
import { titleSpotOf } from '#ui/editor/looks/title-looks.ts';
import { fontFamilyOf, useFontFaces } from '#ui/features/fonts/font-faces.ts';
import { fontShelf } from '#ui/features/fonts/font-shelf.ts';
import { useStore } from '#ui/kit/state/store.ts';

const NO_TITLE: TitleBlock = { mode: 'fixed' };

/** Uses the font's own file for the letters once it has loaded. */
function useFace(builtInFamily: string, ownFamily: string | undefined): string | undefined {
  const own = useStore(fontShelf, ({ mine }) => mine?.find(({ family }) => family === ownFamily)?.file);
  const file = own ?? getCaptionFontMetrics(builtInFamily)?.file ?? '';
  return useFontFaces(file).has(file) ? fontFamilyOf(file) : undefined;
}

/** Estimated from the first digit of each colour channel. Dark letters get no black outline. */
const isDark = (hex: string) => /^#(?:[0-7]{3}|(?:[0-7].){3})$/.test(hex);

function letters(named: string, box: string | false, stroke: Stroke | undefined): CSSProperties {
  const color = faceOf(named);
  if (box) return { color, background: faceOf(box) };
  const hasEdge = stroke ? stroke.width > 0 : !isDark(color);
  return { color, WebkitTextStroke: hasEdge ? `0.14em ${faceOf(stroke?.color ?? '#000000')}` : undefined };
}

export function useLookFace(design: TemplateDesign) {
  const { title = NO_TITLE, background, captionFontPreset, layout = 'blur-background' } = design;
  const titleFamily = getShortsFontConfig(title.fontPreset ?? captionFontPreset).titleFamily;
  const titleFont = useFace(titleFamily, title.fontFamily);
  const captionFont = useFace(getShortsFontConfig(captionFontPreset).family, design.captionFontFamily);
  const titleBox = (line: 'line1' | 'line2') =>
    title.background === 'box' &&
    (title.boxOn ?? line) === line &&
    ((line === 'line2' && title.line2BoxColor) || title.boxColor || '#000000');
  const captionBox = captionBackgroundOf(design) !== 'none' && (design.captionBoxColor ?? '#000000');
  const isBlurred = layout === 'blur-background' || background?.kind === 'blur';
  return {
    ground: `#${getCanvasBackgroundColor(background?.kind === 'color' ? background.color : 'black').slice(2)}`,
    picture: isPadLayout(layout) && background?.kind === 'image' ? background : null,
    isBlurred,
    /** Set when the whole video is in sight, with room around it. */
    fit: isPadLayout(layout) || isBlurred ? layout : undefined,
    spot: titleSpotOf(title.positionPreset, layout),
    title: title.mode !== 'none' && {
      block: { fontFamily: titleFont, textAlign: title.align } satisfies CSSProperties,
      line1: letters(title.line1Color ?? 'white', titleBox('line1'), title.outline),
      line2: letters(title.line2Color ?? 'yellow', titleBox('line2'), title.outline),
    },
    caption: design.captionStyle !== 'none' && {
      block: { fontFamily: captionFont, textAlign: design.captionAlign } satisfies CSSProperties,
      line: letters(design.captionColor ?? 'white', captionBox, design.captionOutlines?.[0]),
    },
  };
}
