import { Highlighter, X } from 'lucide-react';
import { type CSSProperties, type FormEvent, useRef, useState } from 'react';
import { isSaidIn } from '#editing/script/follow-words.ts';
import { MAX_EMPHASIS_WORDS } from '#shared/project/editor-limits.ts';
import { type EmphasisKeyword, newId } from '#shared/project/project-types.ts';
import { ColorChoices } from '#ui/editor/looks/color-choices.tsx';
import { useDesign, useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { EMPHASIS_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { useLiveSettings } from '#ui/editor/looks/live-settings.ts';
import { faceOf } from '#ui/editor/looks/look-colours.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Switch, TextField } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { Popover } from '#ui/kit/popups/popup.tsx';
import styles from './caption.module.css';
import { EmphasisEffect } from './emphasis-effect.tsx';

const NEW_WORD_COLOR = 'yellow';

/** Lets the user colour certain words wherever they are said. */
export function EmphasisSection() {
  const { emphasis = [] } = useDesign();
  const [typed, setTyped] = useState('');
  const [isUnsaid, setUnsaid] = useState(false);
  const isFull = emphasis.length >= MAX_EMPHASIS_WORDS;

  const add = (event: FormEvent) => {
    event.preventDefault();
    const text = typed.trim();
    const clip = editor.get().clip!;
    if (!text || emphasis.some((keyword) => keyword.text === text)) return setTyped('');
    if (!isSaidIn(clip, text)) return setUnsaid(true);
    editor.dispatch({
      type: 'toggle-emphasis',
      clipId: clip.id,
      keywordId: newId(),
      text,
      color: NEW_WORD_COLOR,
    });
    setTyped('');
  };
  return (
    <PanelSection title={EMPHASIS_TEXTS.title}>
      {emphasis.length > 0 && (
        <ul className={styles.keywords}>
          {emphasis.map((keyword) => (
            <Keyword key={keyword.id} keyword={keyword} />
          ))}
        </ul>
      )}
      <form className={styles.add} onSubmit={add}>
        <TextField
          label={EMPHASIS_TEXTS.add}
          placeholder={isFull ? EMPHASIS_TEXTS.full : EMPHASIS_TEXTS.add}
          value={typed}
          disabled={isFull}
          wrong={isUnsaid}
          onChange={(text) => {
            setTyped(text);
            setUnsaid(false);
          }}
        />
        {typed.trim() && <Button type="submit">{EMPHASIS_TEXTS.put}</Button>}
      </form>
      {isUnsaid && <p role="status">{EMPHASIS_TEXTS.unsaid}</p>}
      {emphasis.length > 0 && <EmphasisEffect />}
    </PanelSection>
  );
}

function Keyword({ keyword }: { keyword: EmphasisKeyword }) {
  const { id: keywordId, text, color, style } = keyword;
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const steps = useEditSteps();
  const { brand } = useDesign();
  const clipId = () => editor.get().clip!.id;
  const { marker: canMark } = useLiveSettings().caption;
  const isMarked = canMark && style === 'highlight';
  return (
    <li onPointerDownCapture={steps.begin} onPointerUpCapture={steps.begin}>
      <button
        ref={button}
        type="button"
        className={styles.keyword}
        data-marked={isMarked || undefined}
        style={{ '--face': faceOf(color) } as CSSProperties}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {text}
      </button>
      {isOpen && (
        <Popover anchor={button} label={EMPHASIS_TEXTS.color(text)} onClose={() => setOpen(false)}>
          <div className={styles.keywordBox}>
            <ColorChoices
              value={color}
              brand={brand?.color}
              onPick={(next) =>
                steps.send(
                  { type: 'set-emphasis', clipId: clipId(), keywordId, color: next },
                  `keyword-${keywordId}`,
                )
              }
            />
            {canMark && (
              <FieldRow label={EMPHASIS_TEXTS.marker}>
                <Highlighter size={14} />
                <Switch
                  label={EMPHASIS_TEXTS.marker}
                  on={isMarked}
                  onToggle={(on) =>
                    editor.dispatch({
                      type: 'set-emphasis',
                      clipId: clipId(),
                      keywordId,
                      style: on ? 'highlight' : null,
                    })
                  }
                />
              </FieldRow>
            )}
            <Button
              kind="quiet"
              icon={<X size={14} />}
              onClick={() =>
                editor.dispatch({ type: 'toggle-emphasis', clipId: clipId(), keywordId, text, color })
              }
            >
              {EMPHASIS_TEXTS.remove}
            </Button>
          </div>
        </Popover>
      )}
    </li>
  );
}
