import { Keyboard, Pencil } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { lineTextsOf, withLyricText } from '#church/worship/sheet/lyric-lines.ts';
import { lyricCaptionsIn, lyricLinesOf, showsLyricLine } from '#shared/project/captions/lyric-captions.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { actions, keyOf } from '#ui/editor/controls/workspace-actions.ts';
import { editor, useClip } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextArea } from '#ui/kit/controls/form.tsx';
import { Chip, Key } from '#ui/kit/controls/panel.tsx';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { aiLyrics } from './ai-lyrics.ts';
import { AiSection } from './ai-section.tsx';
import { HAND_ACTIONS, setLines, stopTiming, timeFrom } from './hand-timing.ts';
import { handTiming } from './hand-timing-store.ts';
import { AI, HAND, SHEET } from './ko-worship.ts';
import { LyricRows } from './lyric-rows.tsx';
import styles from './sheet.module.css';

const TYPED_KEY = 'typed-lyrics';

/** Remembers what is being typed, in case the application ends or the sheet closes before the field is left. */
const rememberTyped = (clipId: string, text: string | null) => keepAnswer(TYPED_KEY, clipId, text);

/**
 * Saves the text when the field loses focus. Saving every letter would let half-typed lines take over the times of
 * complete ones.
 */
function keepText(clip: Clip, text: string): void {
  const lyrics = withLyricText({ ...clip.lyrics, lines: lyricLinesOf(clip) }, text);
  editor.dispatch({ type: 'set-caption-lyrics', clipId: clip.id, lyrics });
  rememberTyped(clip.id, null);
}

function HandBar({ isAtEnd }: { isAtEnd: boolean }) {
  const tool = (id: keyof typeof HAND_ACTIONS, label: string, title = label) => (
    <Button kind="quiet" title={`${title} (${keyOf(id)})`} onClick={HAND_ACTIONS[id]}>
      {label}
    </Button>
  );
  return (
    <div className={styles.hand}>
      <p className={styles.note}>{isAtEnd ? HAND.lastHelp : HAND.help}</p>
      <Button kind="main" size="large" onClick={HAND_ACTIONS.lyricBegin}>
        {isAtEnd ? HAND.finish : HAND.begin}
        <Key>{keyOf('lyricBegin')}</Key>
      </Button>
      <div className={styles.tools}>
        {tool('lyricRest', HAND.rest, HAND.restHelp)}
        {tool('lyricBack', HAND.back)}
        {tool('lyricStop', HAND.stop)}
      </div>
    </div>
  );
}

function Sheet({ clip }: { clip: Clip }) {
  const lines = useMemo(() => lyricLinesOf(clip), [clip]);
  const unshown = useMemo(() => {
    const captions = clip.segments.flatMap((cut) => cut.captions);
    return lines.filter((line) => line.time && !captions.some((caption) => showsLyricLine(caption, line)));
  }, [clip, lines]);
  const next = useStore(handTiming, (state) => state.next);
  const isAsked = useStore(aiLyrics, ({ runningFor }) => runningFor === clip.id);
  const [draft, setDraft] = useState<string | null>(null);
  useEffect(() => {
    const { clip: open } = editor.get();
    const left = open && readAnswers<string | null>(TYPED_KEY)[open.id];
    if (left) keepText(open, left);
  }, []);
  useEffect(() => actions.provide(HAND_ACTIONS), []);
  useEffect(() => stopTiming, []);

  const typed = isAsked ? null : draft;
  const isWriting = typed !== null || lines.length === 0;
  const unsure = lines.filter((line) => line.unsure).length;
  const firstUntimed = lines.findIndex(({ time }) => !time);
  const canShowMore = clip.segments.some((cut) => lyricCaptionsIn(cut, 0, unshown).length > 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the server brings takes the draft's place
  useEffect(() => setDraft(null), [isAsked]);
  const hasLines = lines.length > 0;
  // Lyrics that come back into an emptied field are shown.
  useEffect(() => {
    if (hasLines) setDraft((text) => (text?.trim() ? text : null));
  }, [hasLines]);
  const startTiming = () => {
    setDraft(null);
    timeFrom(Math.max(0, firstUntimed));
  };

  return (
    <div className={styles.sheet}>
      <header className={styles.head}>
        <h3>{SHEET.name}</h3>
        {lines.length > 0 && (
          <span className={styles.note}>
            {SHEET.count(lines.filter(({ time }) => time).length, lines.length)}
          </span>
        )}
        {unsure > 0 && <Chip tone="warn">{SHEET.unsureCount(unsure)}</Chip>}
      </header>
      {isWriting ? (
        <div className={styles.writing}>
          <TextArea
            label={SHEET.name}
            placeholder={SHEET.placeholder}
            value={typed ?? ''}
            readOnly={isAsked}
            onChange={(text) => {
              setDraft(text);
              rememberTyped(clip.id, text);
            }}
            onBlur={() => typed !== null && keepText(clip, typed)}
          />
        </div>
      ) : (
        <LyricRows lines={lines} unshown={unshown} next={next} isLocked={isAsked} />
      )}
      {next !== null ? (
        <HandBar isAtEnd={next >= lines.length} />
      ) : (
        <div>
          <div className={styles.acts}>
            {isWriting ? (
              <Button off={!typed?.trim() && HAND.noLines} onClick={() => setDraft(null)}>
                {SHEET.done}
              </Button>
            ) : (
              <Button
                icon={<Pencil size={14} />}
                off={isAsked && AI.busy}
                onClick={() => setDraft(lines.map(({ text }) => text).join('\n'))}
              >
                {SHEET.edit}
              </Button>
            )}
            <Button
              icon={<Keyboard size={15} />}
              off={isAsked ? AI.busy : isWriting && !typed?.trim() && HAND.noLines}
              onClick={startTiming}
            >
              {HAND.start}
            </Button>
            {canShowMore && !isWriting && (
              <Button kind="quiet" onClick={() => setLines(lines, true)}>
                {SHEET.showAgain}
              </Button>
            )}
          </div>
          <AiSection texts={typed === null ? lines.map(({ text }) => text) : lineTextsOf(typed)} />
        </div>
      )}
    </div>
  );
}

export function LyricSheet() {
  const clip = useClip();
  return <Sheet key={clip.id} clip={clip} />;
}
