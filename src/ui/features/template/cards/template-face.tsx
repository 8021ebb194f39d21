import { type CSSProperties, memo } from 'react';
import { getCanvasBackgroundColor } from '#ass/ass-colour.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { getCaptionFontMetrics } from '#captions/caption-font-table.ts';
import { isPadLayout } from '#geometry/aspects.ts';
import { getShortsFontConfig } from '#media/shorts-font-presets.ts';
import { SAMPLE_IDS } from '#projects/sample-list.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { TemplateDesign } from '#shared/project/looks/templates.ts';
import type { Stroke, TitleBlock } from '#shared/project/project-types.ts';
import { captionBackgroundOf } from '#ui/editor/looks/caption-presets.ts';
import { faceOf } from '#ui/editor/looks/look-colours.ts';
import { titleSpotOf } from '#ui/editor/looks/title-looks.ts';
import { fontFamilyOf, useFontFaces } from '#ui/features/fonts/font-faces.ts';
import { fontShelf } from '#ui/features/fonts/font-shelf.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { MINE } from '../ko-templates.ts';
import { nameHash } from './name-hash.ts';
import styles from './template-face.module.css';

const NO_TITLE: TitleBlock = { mode: 'fixed' };

/** Each template always has the same scene, so that similar cards are easier to distinguish. */
export const sceneOf = (id: string) =>
  `./samples/${SAMPLE_IDS[Number.parseInt(nameHash(id).split('.')[1]!, 36) % SAMPLE_IDS.length]}.jpg`;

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

/** Shows a look with its own fonts and colours over a sample picture, drawn by the page alone. */
export const TemplateFace = memo(function TemplateFace({
  design,
  scene,
}: {
  design: TemplateDesign;
  scene: string;
}) {
  const { title = NO_TITLE, background, captionFontPreset, layout = 'blur-background' } = design;
  const titleFamily = getShortsFontConfig(title.fontPreset ?? captionFontPreset).titleFamily;
  const titleFont = useFace(titleFamily, title.fontFamily);
  const captionFont = useFace(getShortsFontConfig(captionFontPreset).family, design.captionFontFamily);
  const ground = `#${getCanvasBackgroundColor(background?.kind === 'color' ? background.color : 'black').slice(2)}`;
  const titleBox = (line: 'line1' | 'line2') =>
    title.background === 'box' &&
    (title.boxOn ?? line) === line &&
    ((line === 'line2' && title.line2BoxColor) || title.boxColor || '#000000');
  const captionBox = captionBackgroundOf(design) !== 'none' && (design.captionBoxColor ?? '#000000');
  const picture = isPadLayout(layout) && background?.kind === 'image' ? background : null;
  const isBlurred = layout === 'blur-background' || background?.kind === 'blur';
  return (
    <span
      className={styles.face}
      style={{ background: ground }}
      data-fit={isPadLayout(layout) || isBlurred ? layout : undefined}
      data-spot={titleSpotOf(title.positionPreset, layout)}
      aria-hidden="true"
    >
      {picture && (
        <img
          className={styles.ground}
          src={mediaSrc(createMediaProtocolUrl(picture.path))}
          style={{ filter: `brightness(${1 - picture.dim})` }}
          alt=""
          loading="lazy"
          draggable={false}
        />
      )}
      {isBlurred && <img className={styles.blurred} src={scene} alt="" draggable={false} />}
      <img className={styles.scene} src={scene} alt="" draggable={false} />
      {title.mode !== 'none' && (
        <span className={styles.title} style={{ fontFamily: titleFont, textAlign: title.align }}>
          <span style={letters(title.line1Color ?? 'white', titleBox('line1'), title.outline)}>
            {MINE.sampleTitle[0]}
          </span>
          <br />
          <span style={letters(title.line2Color ?? 'yellow', titleBox('line2'), title.outline)}>
            {MINE.sampleTitle[1]}
          </span>
        </span>
      )}
      {design.captionStyle !== 'none' && (
        <span className={styles.caption} style={{ fontFamily: captionFont }}>
          <span style={letters(design.captionColor ?? 'white', captionBox, design.captionOutlines?.[0])}>
            {MINE.sampleCaption}
          </span>
        </span>
      )}
    </span>
  );
});
