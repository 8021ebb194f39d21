import { TITLE_BACKGROUNDS, type TitleBlock } from '#shared/project/project-types.ts';
import { ColorButton } from '#ui/features/looks/color-button.tsx';
import { setTitle, titleCommand } from '#ui/features/looks/edit-look.ts';
import { CAPTION_LOOK_TEXTS, TITLE_BACKGROUND_NAMES, TITLE_TEXTS } from '#ui/features/looks/ko-looks.ts';
import { LetterMarks } from '#ui/features/looks/letter-marks.tsx';
import { LookRow } from '#ui/features/looks/look-row.tsx';
import { LookSlider } from '#ui/features/looks/look-slider.tsx';
import { FieldRow, Segmented, Switch } from '#ui/kit/fields.tsx';
import { Fold } from '#ui/kit/panel.tsx';
import styles from './title.module.css';

const BACKGROUNDS = TITLE_BACKGROUNDS.map((value) => ({ value, label: TITLE_BACKGROUND_NAMES[value] }));
const FIRST_OUTLINE = { color: 'ink', width: 8 } as const;

/** What the looks decide together, one by one. */
export function TitleDetails({ title }: { title: TitleBlock }) {
  const { background = 'none', boxOn, boxColor = '#000000', line2BoxColor = boxColor, outline } = title;
  const { letterSpacing = 0, lineSpacing = 0 } = title;
  return (
    <Fold title={CAPTION_LOOK_TEXTS.fine}>
      <LetterMarks isOn={(mark) => title[mark] === true} onToggle={(mark, on) => setTitle({ [mark]: on })} />
      <LookRow label={CAPTION_LOOK_TEXTS.background}>
        <div className={styles.choices}>
          <Segmented
            label={CAPTION_LOOK_TEXTS.background}
            value={background}
            choices={BACKGROUNDS}
            onChange={(value) => setTitle({ background: value })}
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
      <FieldRow label={TITLE_TEXTS.outline}>
        <div className={styles.choices}>
          {outline && (
            <ColorButton
              label={TITLE_TEXTS.outlineColor}
              value={outline.color}
              name="title-outline"
              commandFor={(color) => titleCommand({ outline: { ...outline, color } })}
            />
          )}
          <Switch
            label={TITLE_TEXTS.outline}
            on={outline !== undefined}
            onToggle={(on) => setTitle({ outline: on ? FIRST_OUTLINE : null })}
          />
        </div>
      </FieldRow>
      {outline && (
        <LookSlider
          label={TITLE_TEXTS.outlineWidth}
          value={outline.width}
          min={1}
          max={30}
          name="title-outline-width"
          commandFor={(width) => titleCommand({ outline: { ...outline, width } })}
        >
          {outline.width}
        </LookSlider>
      )}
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
    </Fold>
  );
}
