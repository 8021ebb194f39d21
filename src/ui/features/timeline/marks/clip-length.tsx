import { type KeyboardEvent, memo, useEffect, useRef, useState } from 'react';
import { lengthMeter } from '#editing/cuts/length-meter.ts';
import { clockText, durationText, tenthsText } from '#shared/time-text.ts';
import { actions, useControl } from '#ui/editor/controls/workspace-actions.ts';
import { lengthPlan } from '#ui/editor/films/length-plan.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { placeAbove } from '#ui/kit/popups/place-above.ts';
import { Popover } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { parseClock } from '#ui/kit/words/clock-input.ts';
import { TIMELINE_TEXTS } from '../ko-timeline.ts';
import { useCuts } from '../timeline-store.ts';
import { JUMP_TEXTS, LENGTH_TEXTS } from './ko-marks.ts';
import styles from './marks.module.css';

/** Smaller differences in seconds aren't mentioned. */
const TOLD_SECONDS = 0.05;
/** The source's length is shown when more than this is left out of the clip. */
const TOLD_REST_SECONDS = 1;

export function ClipLength() {
  const clip = useCuts();
  const plan = useStore(lengthPlan, (state) => state.plan);
  const { total, level, trimmed, longer } = lengthMeter(clip, plan);
  // Long cuts have no length limit.
  const verdict = level === 'ok' || clip.plan ? null : LENGTH_TEXTS[level];
  const whole = useEditor(({ project }) => project.source?.durationSeconds ?? 0);
  const used = clip.segments.reduce((sum, cut) => sum + cut.sourceEnd - cut.sourceStart, 0);
  const isPart = used < whole - TOLD_REST_SECONDS;
  const tips = [
    isPart && TIMELINE_TEXTS.restTip,
    verdict?.tip,
    trimmed >= TOLD_SECONDS && LENGTH_TEXTS.trimmed(durationText(trimmed)),
    longer >= TOLD_SECONDS && LENGTH_TEXTS.longer(durationText(longer)),
  ];
  const text = TIMELINE_TEXTS.cuts(clip.segments.length, clockText(total));
  const ofWhole = isPart ? TIMELINE_TEXTS.ofSource(clockText(whole)) : undefined;
  return (
    <JumpButton text={text} ofWhole={ofWhole} warning={verdict?.word} tip={tips.filter(Boolean).join('\n')} />
  );
}

/** Opens a field for a time to jump to. Memoised, because most steps of a trim don't change its texts. */
const JumpButton = memo(function JumpButton({
  text,
  ofWhole,
  warning,
  tip,
}: {
  text: string;
  ofWhole?: string;
  warning?: string;
  tip: string;
}) {
  const jump = useControl('clockJump');
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => actions.provide({ clockJump: () => setOpen((open) => !open) }), []);
  return (
    <>
      <Button
        ref={button}
        kind="quiet"
        className={styles.length}
        title={`${tip}\n${jump.title}`.trim()}
        off={jump.why}
        onClick={jump.run}
      >
        {text}
        {ofWhole && <span className={styles.whole}>{ofWhole}</span>}
        {warning && <em>{warning}</em>}
      </Button>
      {isOpen && (
        <Popover anchor={button} label={jump.name} place={placeAbove} onClose={() => setOpen(false)}>
          <JumpField onDone={() => setOpen(false)} />
        </Popover>
      )}
    </>
  );
});

function JumpField({ onDone }: { onDone: () => void }) {
  const [text, setText] = useState(() => tenthsText(playhead.get().seconds));
  const [wrong, setWrong] = useState<string | null>(null);
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, []);
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // The focus returns to a button, which this key would press otherwise.
    event.preventDefault();
    const seconds = parseClock(text);
    const { length } = playhead.get();
    if (seconds === null) return setWrong(JUMP_TEXTS.wrong);
    if (seconds > length + TOLD_SECONDS) return setWrong(JUMP_TEXTS.beyond(tenthsText(length)));
    playhead.seek(seconds);
    onDone();
  };
  return (
    <div className={styles.jump}>
      <TextField
        ref={field}
        label={JUMP_TEXTS.field}
        value={text}
        wrong={wrong !== null}
        onChange={(typed) => {
          setText(typed);
          setWrong(null);
        }}
        onKeyDown={onKeyDown}
      />
      <p role="status">{wrong ?? JUMP_TEXTS.hint}</p>
    </div>
  );
}
