/*
 * Puts the speed of a clip or a single cut, the rule for pauses and the silence modes into one
 * panel. Speeds from the chips and the text field both go through `apply`, which turns them into
 * an edit command for the chosen scope. The pause section works on the shared `pauses` store, and
 * copies its rule into the clip's design while the automatic switch is on.
 */
import { type KeyboardEvent, useEffect, useState } from 'react';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  clipSpeed,
  PAUSE_KEEP_LIMITS,
  PAUSE_OVER_LIMITS,
  SPEED_CHIPS,
} from '#shared/project/project-types.ts';
import { SPEED_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { pauses, useControl, usePauses } from '#ui/editor/controls/workspace-actions.ts';
import { setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { editor, useClip, useEditor, usePickedId } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Segmented, Switch } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { PauseStep } from './pause-step.tsx';
import { SilenceChips } from './silence-chips.tsx';
import styles from './speed-panel.module.css';
import { nextSpeed, readSpeed } from './speeds.ts';

type Scope = 'cut' | 'clip';

export function SpeedPanel() {
  return (
    <>
      <SpeedSection />
      <PauseSection />
      <SilenceChips />
    </>
  );
}

function SpeedSection() {
  const clip = useClip();
  const pickedCutId = usePickedId('cut');
  // The scope is stored with the cut it was chosen for. Once another cut is picked the ids differ
  // and the scope is 'cut' again, without an effect to reset it.
  const [kept, setKept] = useState<{ cut: string | null; scope: Scope }>({ cut: null, scope: 'cut' });
  // Undefined if no cut is picked, or if the picked one isn't in this clip.
  const cut = clip.segments.find(({ id }) => id === pickedCutId);
  const scope: Scope = !cut ? 'clip' : kept.cut === cut.id ? kept.scope : 'cut';
  const own = scope === 'cut' ? cut?.speed : undefined;
  // A cut without a speed of its own shows the clip's speed, even while the scope is 'cut'.
  const value = own ?? clipSpeed(clip);

  // Arrow steps pass a key and go to `dispatchCoalesced`. The key names the clip, the scope and
  // the cut, so that steps on different targets never share one. Chips and typed speeds are
  // dispatched one by one.
  const apply = (speed: number, key?: string) => {
    const clipId = clip.id;
    const command: EditCommand =
      scope === 'cut'
        ? { type: 'set-segment-speed', clipId, segmentId: cut!.id, speed }
        : { type: 'set-design', clipId, design: { speed } };
    // True when a speed for the whole clip meets cuts that have their own. The message with its
    // undo appears only if the command really changed something.
    const clears = scope === 'clip' && clip.segments.some((segment) => segment.speed !== undefined);
    const changed = key ? editor.dispatchCoalesced(command, key) : editor.dispatch(command);
    if (changed && clears) editor.say(SPEED_TEXTS.cleared, { undo: true });
  };
  return (
    <PanelSection title={SPEED_TEXTS.title}>
      {cut && (
        <Segmented
          label={SPEED_TEXTS.scope}
          value={scope}
          choices={SPEED_TEXTS.scopes}
          onChange={(next) => setKept({ cut: cut.id, scope: next })}
        />
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a grid in every engine */}
      <div className={styles.chips} role="group" aria-label={SPEED_TEXTS.title}>
        {SPEED_CHIPS.map((speed) => (
          <Button key={speed} pressed={speed === value} onClick={() => apply(speed)}>
            <span className="figures">{speed}×</span>
          </Button>
        ))}
        <SpeedInput
          value={value}
          onCommit={(speed) => apply(speed)}
          onStep={(speed) => apply(speed, `speed-step:${clip.id}:${scope}:${scope === 'cut' ? cut!.id : ''}`)}
        />
      </div>
      {own !== undefined && <p className={styles.note}>{SPEED_TEXTS.own}</p>}
    </PanelSection>
  );
}

interface SpeedInputProps {
  value: number;
  onCommit: (speed: number) => void;
  onStep: (speed: number) => void;
}

/**
 * Keeps the typed text until Enter or blur. A text that can't be read as a speed is dropped, and
 * the current value shows again.
 */
function SpeedInput({ value, onCommit, onStep }: SpeedInputProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const [wasOutside, setOutside] = useState(false);
  // A speed that no chip offers marks this field as the one in use.
  const isCustom = !SPEED_CHIPS.some((speed) => speed === value);

  const drop = () => {
    setTyped(null);
    setOutside(false);
  };
  const commit = () => {
    // Nothing was typed since the last commit or drop. This keeps the blur that follows Enter or
    // Escape from sending anything.
    if (typed === null) return;
    const read = readSpeed(typed);
    setTyped(null);
    // Typing 3 commits 2 and shows the note about the range.
    setOutside(read?.wasOutside ?? false);
    // Compares the speed after it was put onto the grid: at 1.35, typing 1.37 sends nothing.
    if (read && read.speed !== value) onCommit(read.speed);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes a character, such as a Hangul syllable, Enter and the arrows
    // belong to it.
    if (event.nativeEvent.isComposing) return;
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key] as 1 | -1 | undefined;
    // Other keys keep their normal effect, so that typing and moving the caret still work.
    if (!direction && event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    if (event.key === 'Enter') return commit();
    // Escape ends here with the typed text gone. An arrow goes on and steps from the current
    // value, not from what was half typed.
    drop();
    if (!direction) return;
    const next = nextSpeed(value, direction, event.shiftKey);
    // At the end of the range the step gives the same speed, so ArrowUp at 2 sends nothing.
    if (next !== value) onStep(next);
  };
  return (
    <>
      <label className={styles.speed} data-custom={isCustom || undefined} title={SPEED_TEXTS.keys}>
        <input
          className="figures"
          inputMode="decimal"
          aria-label={SPEED_TEXTS.typed}
          placeholder={String(value)}
          value={typed ?? value}
          onFocus={(event) => event.target.select()}
          onChange={(event) => {
            setTyped(event.target.value);
            setOutside(false);
          }}
          onBlur={commit}
          onKeyDown={onKeyDown}
        />
        ×
      </label>
      {wasOutside && (
        <p className={styles.note} role="status">
          {SPEED_TEXTS.outside}
        </p>
      )}
    </>
  );
}

function PauseSection() {
  const rule = usePauses((state) => state.rule);
  const bands = usePauses((state) => state.bands);
  const off = usePauses((state) => state.off);
  const { name, why, run } = useControl('pauseBatchRun');
  // Five bands with two switched off give 3. At 0 the button falls back to the control's own name.
  const count = bands.length - off.size;
  // The effect below depends on this id, so it runs when another clip opens and not after each
  // change of the design.
  const clipId = useEditor(({ clip }) => clip?.id);
  const { pauseAuto: auto } = useDesign();
  // The clip may have brought its own rule, from a template.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each clip
  useEffect(() => void (auto && pauses.setRule(auto)), [clipId]);
  // Reads the rule from the store and not from this render: `change` calls it right after
  // `setRule`, when `rule` still has the old numbers.
  const setAuto = (on: boolean) => setDesign({ pauseAuto: on ? pauses.get().rule : null });
  // The store gets the new part first, and with the automatic switch on the whole rule is then
  // copied into the design. With it off, the design stays untouched.
  const change = (part: Partial<typeof rule>) => {
    pauses.setRule(part);
    if (auto) setAuto(true);
  };
  return (
    <PanelSection title={SPEED_TEXTS.pauses}>
      <FieldRow label={SPEED_TEXTS.over}>
        <PauseStep
          name={SPEED_TEXTS.over}
          value={rule.overSeconds}
          limits={{ ...PAUSE_OVER_LIMITS, step: 0.1 }}
          onChange={(overSeconds) => change({ overSeconds })}
        />
      </FieldRow>
      <FieldRow label={SPEED_TEXTS.keep}>
        <PauseStep
          name={SPEED_TEXTS.keep}
          value={rule.keepSeconds}
          limits={{ ...PAUSE_KEEP_LIMITS, step: 0.1 }}
          onChange={(keepSeconds) => change({ keepSeconds })}
        />
      </FieldRow>
      <Button off={why} onClick={run}>
        {count > 0 ? SPEED_TEXTS.cutPauses(count) : name}
      </Button>
      {why && <p className={styles.note}>{why}</p>}
      <FieldRow label={SPEED_TEXTS.auto}>
        <Switch label={SPEED_TEXTS.auto} on={auto !== undefined} onToggle={setAuto} />
      </FieldRow>
      {auto?.ran && <p className={styles.note}>{SPEED_TEXTS.autoRan(auto.cut ?? 0)}</p>}
    </PanelSection>
  );
}
