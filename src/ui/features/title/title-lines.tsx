import { Plus } from 'lucide-react';
import { type SyntheticEvent, useState } from 'react';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { MAX_EMPHASIS_WORDS, MAX_TITLE_LINE_CHARS } from '#shared/project/editor-limits.ts';
import {
  type Color,
  type EmphasisKeyword,
  newId,
  TITLE_LINES,
  type TitleBlock,
  type TitleLine,
} from '#shared/project/project-types.ts';
import { useWritingField } from '#ui/editor/controls/writing-field.ts';
import { ColorButton } from '#ui/editor/looks/color-button.tsx';
import { ColorChoices } from '#ui/editor/looks/color-choices.tsx';
import { titleCommand, useDesign, useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { emphasisCommandsForText, selectedWordText } from '#ui/editor/looks/emphasis-words.ts';
import { EMPHASIS_TEXTS, TITLE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { useLinePick } from '#ui/kit/pointer/use-line-pick.ts';
import styles from './title.module.css';
import { WordLookRow } from './word-look-row.tsx';

/** The colour that the export uses for a line without its own. */
function lineColorOf(title: TitleBlock, line: TitleLine): Color {
  const { line1Color = 'white', line2Color = 'yellow', line3Color = line2Color } = title;
  return { line1: line1Color, line2: line2Color, line3: line3Color }[line];
}

export function TitleLines({ title }: { title: TitleBlock }) {
  const { picked, pickProps } = useLinePick();
  const [hasThird, setThird] = useState(false);
  const lines = TITLE_LINES.filter((line) => line !== 'line3' || title.line3 || hasThird);
  const word = selectedWordText(
    lines.map((line) => title[line]),
    picked,
  );
  return (
    <>
      {lines.map((line, place) => (
        <LineField
          key={line}
          line={line}
          title={title}
          autoFocus={line === 'line3' && !title.line3}
          {...pickProps(place)}
        />
      ))}
      <div className={styles.words}>
        {word ? (
          <WordLook word={word} lineColor={lineColorOf(title, lines[picked!.line]!)} />
        ) : (
          <p className={styles.hint}>{TITLE_TEXTS.pickHint}</p>
        )}
        {!word && lines.length < TITLE_LINES.length && (
          <Button kind="quiet" icon={<Plus size={14} />} onClick={() => setThird(true)}>
            {TITLE_TEXTS.addLine}
          </Button>
        )}
      </div>
    </>
  );
}

interface LineFieldProps {
  line: TitleLine;
  title: TitleBlock;
  autoFocus: boolean;
  onSelect: (event: SyntheticEvent<HTMLInputElement>) => void;
}

function LineField({ line, title, autoFocus, onSelect }: LineFieldProps) {
  const steps = useEditSteps();
  const field = useWritingField<HTMLInputElement>('title');
  const label = TITLE_TEXTS.lines[line];
  return (
    <div className={styles.line}>
      <TextField
        ref={line === 'line1' ? field : undefined}
        label={label}
        placeholder={label}
        maxLength={MAX_TITLE_LINE_CHARS[line]}
        value={title[line] ?? ''}
        autoFocus={autoFocus}
        onFocus={steps.begin}
        onBlur={steps.end}
        onSelect={onSelect}
        onChange={(text) => steps.send(titleCommand({ [line]: text }), `title-${line}`)}
      />
      <ColorButton
        label={TITLE_TEXTS.lineColor(label)}
        value={lineColorOf(title, line)}
        name={`title-${line}-color`}
        commandFor={(color) => titleCommand({ [`${line}Color`]: color })}
      />
    </div>
  );
}

function WordLook({ word, lineColor }: { word: string; lineColor: Color }) {
  const { emphasis = [], brand } = useDesign();
  const steps = useEditSteps();
  const known = emphasis.find(({ text }) => text === word);
  const change = (fields: Patch<Omit<EmphasisKeyword, 'id' | 'text'>>) => {
    const { clip } = editor.get();
    const keywords = clip?.design.emphasis ?? [];
    const commands: EditCommand[] = emphasisCommandsForText(
      { text: word, keywords, clipId: clip!.id, newId, color: fields.color ?? lineColor },
      fields,
    );
    for (const command of commands) steps.send(command, `title-word-${word}`);
  };
  return (
    <div className={styles.wordBox} onPointerDownCapture={steps.begin} onPointerUpCapture={steps.begin}>
      <div className={styles.word}>
        <span>{TITLE_TEXTS.wordColor(word)}</span>
        <ColorChoices value={known?.color} brand={brand?.color} onPick={(color) => change({ color })} />
      </div>
      <WordLookRow
        scale={known?.scale ?? 1}
        fontPreset={known?.fontPreset}
        why={!known && emphasis.length >= MAX_EMPHASIS_WORDS && EMPHASIS_TEXTS.full}
        onScale={(scale) => change({ scale: scale === 1 ? null : scale })}
        onFont={(fontPreset) => change({ fontPreset })}
      />
    </div>
  );
}
