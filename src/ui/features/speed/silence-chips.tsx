/*
 * Offers one button for each silence mode and writes the clicked one into the clip's design. The
 * estimate is asked for separately through `useClipAnswer`, so the buttons can be used before its
 * numbers arrive.
 */
import { SILENCE_TRIM_MODES } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { OFF_TEXTS, SILENCE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { useClipAnswer } from '#ui/editor/films/use-clip-answer.ts';
import { setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import styles from './speed-panel.module.css';

/**
 * Stands outside the component so that the hook gets the same function at each render.
 */
const estimate = async (payload: RenderPayload) => qxDesktop!.shorts.silence.estimate(payload);

/** Shows how much silence each setting removes. The numbers come from the same plans as the export. */
export function SilenceChips() {
  // A design without a mode counts as 'off', so that button is pressed.
  const { silenceTrimMode: chosen = 'off' } = useDesign();
  const isLocked = useEditor((state) => state.cutsLocked);
  const { value, state } = useClipAnswer(estimate);
  // One mode is enough to show the extra note. A gain of 0.04 seconds is ignored, one of 0.05
  // counts. Without an answer this is undefined and shows nothing.
  const isLonger = value && SILENCE_TRIM_MODES.some((mode) => value.modes[mode].deltaSeconds >= 0.05);
  return (
    <PanelSection title={SILENCE_TEXTS.title}>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a grid in every engine */}
      <div
        className={styles.trims}
        role="group"
        aria-label={SILENCE_TEXTS.title}
        aria-busy={state === 'asking'}
      >
        {SILENCE_TRIM_MODES.map((mode) => {
          // Undefined until an estimate is there; the button then has only its name.
          const numbers = value?.modes[mode];
          return (
            <Button
              key={mode}
              data-trim={mode}
              pressed={mode === chosen}
              off={isLocked && OFF_TEXTS.cutsLocked}
              onClick={() => setDesign({ silenceTrimMode: mode })}
            >
              {SILENCE_TEXTS.modes[mode]}
              {numbers && <strong className="figures">{SILENCE_TEXTS.seconds(numbers.seconds)}</strong>}
              {numbers && <small className="figures">{SILENCE_TEXTS.change(numbers)}</small>}
            </Button>
          );
        })}
      </div>
      <p className={styles.note}>
        {SILENCE_TEXTS.hint} {isLonger && SILENCE_TEXTS.longer}
      </p>
    </PanelSection>
  );
}
