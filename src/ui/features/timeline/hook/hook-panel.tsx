import { Play } from 'lucide-react';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import {
  coldOpenCommands,
  coldOpenOf,
  type HookLine,
  hookLines,
  hookPages,
  openingRemovalCommands,
  teaserSwapCommands,
} from '#editing/proposals/cold-open.ts';
import { newId } from '#shared/project/project-types.ts';
import { clockText, durationText } from '#shared/time-text.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import styles from './hook.module.css';
import { HOOK_REASONS, HOOK_TEXTS } from './ko-hook.ts';

type Stretch = Pick<HookLine, 'sourceStart' | 'sourceEnd' | 'segmentId'>;

/** Plays a part on the stage and pauses after it, unless the user has moved the playhead. */
function playStretch({ sourceStart, sourceEnd, segmentId }: Stretch): void {
  const at = (sourceSeconds: number) => secondsOf(editor.get().clip!, { sourceSeconds, segmentId });
  // Slightly earlier, because the exact end may already belong to another cut.
  const end = at(sourceEnd - 0.01);
  playhead.seek(at(sourceStart));
  playhead.play();
  const { jumps } = playhead.get();
  const unfollow = playhead.subscribe(() => {
    const head = playhead.get();
    const isOwn = head.playing && head.jumps === jumps;
    if (isOwn && head.seconds < end) return;
    unfollow();
    if (isOwn) playhead.pause();
  });
}

function Row({
  stretch,
  text,
  about,
  children,
}: {
  stretch: Stretch;
  text: string;
  about: string;
  children: ReactNode;
}) {
  return (
    <li>
      <IconButton icon={<Play size={14} />} label={HOOK_TEXTS.view} onClick={() => playStretch(stretch)} />
      <div>
        <p>{text}</p>
        <small className="figures">
          {about} · {durationText(stretch.sourceEnd - stretch.sourceStart)}
        </small>
      </div>
      {children}
    </li>
  );
}

/** Lists the sentences that could open the clip, in pages. */
export function HookPanel({ onChosen }: { onChosen: () => void }) {
  const clip = useClip();
  const words = useEditor((state) => state.project.transcript?.words);
  const locked = useEditor((state) => state.cutsLocked) && OFF_TEXTS.cutsLocked;
  const pages = useMemo(() => hookPages(hookLines(clip, words ?? [])), [clip, words]);
  const [turned, setTurned] = useState(0);
  const page = turned % Math.max(1, pages.length);
  const open = coldOpenOf(clip);
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => box.current?.querySelector('button')?.focus(), []);

  const choose = (line: HookLine) => {
    if (!editor.dispatchAll((open ? teaserSwapCommands : coldOpenCommands)(clip, line, newId))) return;
    editor.say(open ? HOOK_TEXTS.swapped : HOOK_TEXTS.applied, { undo: true });
    playhead.seek(0);
    onChosen();
  };
  const removal = openingRemovalCommands(clip);
  const remove = () => {
    if (editor.dispatchAll(removal)) editor.say(HOOK_TEXTS.removed, { undo: true });
  };
  return (
    <div ref={box} className={styles.panel}>
      <h3>{HOOK_TEXTS.heading}</h3>
      <p>{pages.length > 0 ? HOOK_TEXTS.hint : open ? HOOK_TEXTS.noOthers : HOOK_TEXTS.noLines}</p>
      <ul>
        {open && (
          <Row
            stretch={{ ...open, segmentId: open.id }}
            text={open.captions.map(({ text }) => text).join(' ')}
            about={HOOK_TEXTS.now}
          >
            <Button
              kind="quiet"
              off={locked || (clip.segments.length === removal.length && OFF_TEXTS.lastCut)}
              onClick={remove}
            >
              {HOOK_TEXTS.remove}
            </Button>
          </Row>
        )}
        {pages[page]?.map((line) => (
          <Row
            key={line.sourceStart}
            stretch={line}
            text={line.text}
            about={`${HOOK_REASONS[line.why]} · ${clockText(line.outAt)}`}
          >
            <Button off={locked} onClick={() => choose(line)}>
              {open ? HOOK_TEXTS.swap : HOOK_TEXTS.apply}
            </Button>
          </Row>
        ))}
      </ul>
      {pages.length > 1 && (
        <Button kind="quiet" onClick={() => setTurned(page + 1)}>
          {HOOK_TEXTS.more(page + 1, pages.length)}
        </Button>
      )}
    </div>
  );
}
