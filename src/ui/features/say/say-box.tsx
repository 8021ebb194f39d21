import { CornerDownLeft, MessageSquareText } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { SAY_TEXT_MAX } from '#shared/say-types.ts';
import { actions, hasCommandKey, keyOf } from '#ui/editor/controls/workspace-actions.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { Key } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { Placed } from '#ui/places/placed.tsx';
import { reportFailure } from '#ui/places/report-failure.ts';
import { MISS_TEXTS, SAY_TEXTS } from './ko-say.ts';
import styles from './say.module.css';
import { sayTurns } from './say-turns.ts';

// The language rules are loaded when the user first uses the box.
const turnList = async () => (await import('./turn-list.tsx')).TurnList;
const adjustChip = async () => (await import('./adjust-chip.tsx')).AdjustChip;

async function send(text: string) {
  try {
    await (await import('./typed-requests.ts')).answerTypedRequest(text);
  } catch (error) {
    reportFailure('typed request', error);
    editor.say(MISS_TEXTS.failed, { tone: 'fail' });
  }
}

function leaveEditor() {
  if (sayTurns.get().turns.some(({ state }) => state === 'asking'))
    globalThis.qxDesktop?.shorts.sayCancel().catch(() => {});
  sayTurns.set({ turns: [] });
}

/** A text box for requests in plain language. Earlier requests are shown while it is in use. */
export function SayBox() {
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const [text, setText] = useState('');
  const [isOpen, setOpen] = useState(false);
  const lastText = useStore(sayTurns, ({ turns }) => turns.at(-1)?.text);
  const [across, down] = useEditor(({ clip }) => clip?.design.aspect ?? '9:16')
    .split(':')
    .map(Number);
  useEffect(() => actions.provide({ say: () => field.current?.focus() }), []);
  useEffect(() => leaveEditor, []);
  useEffect(() => {
    if (!isOpen) return;
    // The blur event isn't used, because a clicked button loses the focus or disappears with its card.
    const closeOutside = ({ target }: Event) => setOpen(box.current?.contains(target as Node) ?? false);
    const listening = new AbortController();
    for (const type of ['click', 'focusin'])
      window.addEventListener(type, closeOutside, { capture: true, signal: listening.signal });
    return () => listening.abort();
  }, [isOpen]);

  const submit = () => {
    if (!text.trim()) return;
    setText('');
    setOpen(true);
    void send(text);
  };
  const onFieldKey = (event: KeyboardEvent) => {
    const { key, code, shiftKey, nativeEvent } = event;
    if (nativeEvent.isComposing || nativeEvent.keyCode === 229) return;
    if (key === 'Enter') submit();
    else if (text) return;
    else if (key === 'ArrowUp' && lastText) setText(lastText);
    // In the empty box, undo applies to the last request.
    else if (code === 'KeyZ' && (hasCommandKey() ? event.metaKey : event.ctrlKey))
      actions.run(shiftKey ? 'redo' : 'undo');
    else return;
    event.preventDefault();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    (document.activeElement as HTMLElement | null)?.blur();
    setOpen(false);
  };
  const write = (example = text) => {
    setText(example);
    field.current?.focus();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape is heard for the controls inside
    <div ref={box} className={styles.box} data-upright={down! > across! || undefined} onKeyDown={onKeyDown}>
      <div className={styles.row}>
        <label className={styles.field}>
          <MessageSquareText size={16} />
          <input
            ref={field}
            value={text}
            maxLength={SAY_TEXT_MAX}
            spellCheck={false}
            aria-label={SAY_TEXTS.name}
            placeholder={SAY_TEXTS.hint}
            onChange={(event) => setText(event.target.value)}
            onFocus={() => setOpen(true)}
            onKeyDown={onFieldKey}
          />
          {text.trim() ? (
            <IconButton label={SAY_TEXTS.send} icon={<CornerDownLeft size={15} />} onClick={submit} />
          ) : (
            <Key>{keyOf('say')}</Key>
          )}
        </label>
        {lastText !== undefined && <Placed id="say-chip" view={adjustChip} props={{}} failure="line" />}
      </div>
      {isOpen && <Placed id="say-turns" view={turnList} props={{ write }} failure="line" />}
    </div>
  );
}
