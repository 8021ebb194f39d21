import { isDarkTextColor } from '#ass/ass-colour.ts';
import { TITLE_BACKGROUNDS, type TitleBlock } from '#shared/project/project-types.ts';
import { ColorButton } from '#ui/editor/looks/color-button.tsx';
import { EdgeFields } from '#ui/editor/looks/edge-fields.tsx';
import { setTitle, titleCommand } from '#ui/editor/looks/edit-look.ts';
import { CAPTION_LOOK_TEXTS, TITLE_BACKGROUND_NAMES, TITLE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LetterMarks } from '#ui/editor/looks/letter-marks.tsx';
import { useLiveSettings } from '#ui/editor/looks/live-settings.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { Fold } from '#ui/kit/controls/panel.tsx';
import styles from './title.module.css';

const BACKGROUNDS = TITLE_BACKGROUNDS.map((value) => ({ value, label: TITLE_BACKGROUND_NAMES[value] }));

/** Separate controls for everything that the title looks set. */
export function TitleDetails({ title }: { title: TitleBlock }) {
  const { background = 'none', boxOn, boxColor = '#000000', line2BoxColor = boxColor, outline } = title;
  const { shadow, letterSpacing = 0, lineSpacing = 0 } = title;
  const live = useLiveSettings().title;
  const isDark = isDarkTextColor(title.line1Color);
  return (
    <Fold title={CAPTION_LOOK_TEXTS.fine}>
      <LetterMarks
        hasBold={live.bold}
        isOn={(mark) => title[mark] === true}
        onToggle={(mark, on) => setTitle({ [mark]: on })}
      />
      <LookRow label={CAPTION_LOOK_TEXTS.background}>
        <div className={styles.choices}>
          <Segmented
            label={CAPTION_LOOK_TEXTS.background}
            value={background}
            choices={BACKGROUNDS}
            onChange={(value) =>
              setTitle({
                background: value,
                // The usual box and bar are black.
                ...(value !== 'none' && isDark && !title.boxColor && { boxColor: 'white' }),
              })
            }
          />
          {background !== 'none' && (
            <ColorButton
              label={CAPTION_LOOK_TEXTS.boxColor}
              value={boxColor}
              name="title-box"
              commandFor={(color) => titleCommand({ boxColor: color })}
            />
          )}
          {background === 'box' && !boxOn && title.line2 && (
            <ColorButton
              label={TITLE_TEXTS.secondBox}
              value={line2BoxColor}
              name="title-box-2"
              commandFor={(color) => titleCommand({ line2BoxColor: color })}
            />
          )}
        </div>
      </LookRow>
      <EdgeFields
        kind="outline"
        edge={outline && { color: outline.color, size: outline.width }}
        first={{ color: isDark ? 'white' : 'ink', size: 8 }}
        max={30}
        name="title"
        commandFor={(edge) => titleCommand({ outline: edge && { color: edge.color, width: edge.size } })}
      />
      <EdgeFields
        kind="shadow"
        edge={shadow && { color: shadow.color, size: shadow.depth }}
        first={{ color: 'ink', size: 6 }}
        max={20}
        name="title"
        commandFor={(edge) => titleCommand({ shadow: edge && { color: edge.color, depth: edge.size } })}
      />
      <LookSlider
        label={CAPTION_LOOK_TEXTS.letters}
        value={letterSpacing}
        min={-10}
        max={30}
        name="title-letters"
        commandFor={(spacing) => titleCommand({ letterSpacing: spacing })}
      >
        {letterSpacing}
      </LookSlider>
      {live.lineSpacing && (
        <LookSlider
          label={CAPTION_LOOK_TEXTS.rows}
          value={lineSpacing}
          min={-20}
          max={80}
          name="title-rows"
          commandFor={(spacing) => titleCommand({ lineSpacing: spacing })}
        >
          {lineSpacing}
        </LookSlider>
      )}
    </Fold>
  );
}
