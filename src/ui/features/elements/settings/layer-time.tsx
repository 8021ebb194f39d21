import { joinedFromPlayed, playedFromJoined } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import { MIN_LAYER_SECONDS } from '#shared/project/editor-limits.ts';
import { clipSpeed, type Layer } from '#shared/project/project-types.ts';
import { LAYER_ACTION_NAMES, LAYER_BLOCK_TEXTS } from '#ui/editor/layers/ko-layers.ts';
import { planSpread, spansWholeClip } from '#ui/editor/layers/layer-actions.ts';
import { spreadLayer } from '#ui/editor/layers/spread-layer.ts';
import { useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { TimeField } from '#ui/kit/controls/time-field.tsx';
import styles from '../elements.module.css';
import { layerCommand } from '../insert-layers.ts';
import { ELEMENT_TEXTS } from '../ko-elements.ts';

/** Start and end of a layer, in the same seconds as the playhead. */
export function LayerTime({ layer }: { layer: Layer }) {
  const clip = useClip();
  const steps = useEditSteps();
  const speed = clipSpeed(clip);
  const ranges = {
    from: [0, Math.max(0, layer.to - MIN_LAYER_SECONDS)],
    to: [layer.from + MIN_LAYER_SECONDS, Math.max(layer.to, joinedLength(clip))],
  } as const;
  const edge = (name: 'from' | 'to') => (
    <TimeField
      label={ELEMENT_TEXTS[name]}
      seconds={roundTo(playedFromJoined(layer[name], speed), 1)}
      onSend={(seconds) => {
        const [least, most] = ranges[name];
        const patch = { [name]: clamp(joinedFromPlayed(seconds, speed), least, most), pinned: null };
        steps.send(layerCommand(layer, patch), `layer:${layer.id}:${name}`);
      }}
    />
  );
  return (
    <PanelSection title={ELEMENT_TEXTS.time}>
      <div className={styles.line}>
        {edge('from')}–{edge('to')}
      </div>
      <LayerTimeChips layer={layer} />
    </PanelSection>
  );
}

function LayerTimeChips({ layer }: { layer: Layer }) {
  const clip = useClip();
  const clips = useEditor(({ project }) => project.clips);
  const isWhole = spansWholeClip(layer, clip);
  return (
    <div className={styles.line}>
      <Button
        pressed={isWhole}
        title={isWhole ? ELEMENT_TEXTS.wholeOn : undefined}
        off={joinedLength(clip) <= 0 && LAYER_BLOCK_TEXTS['empty-clip']}
        onClick={() => spreadLayer('whole')}
      >
        {LAYER_ACTION_NAMES.whole}
      </Button>
      {clips.length > 1 && (
        <Button
          off={planSpread(clips, clip, layer).targets.length === 0 && LAYER_BLOCK_TEXTS['no-room']}
          onClick={() => spreadLayer('allClips')}
        >
          {LAYER_ACTION_NAMES.allClips}
        </Button>
      )}
    </div>
  );
}
