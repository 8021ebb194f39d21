import { useState } from 'react';
import { fittedRankY, parseRankItems, rankItemsText, rankRoom } from '#editing/layers/rank-items.ts';
import { MAX_BLUR_STRENGTH } from '#shared/project/layers/layer-kinds.ts';
import {
  type BlurLayer,
  type ImageLayer,
  MAX_RANK_ITEMS,
  type RankLayer,
  type VideoLayer,
} from '#shared/project/project-types.ts';
import { useWritingField } from '#ui/editor/controls/writing-field.ts';
import { LAYER_ACTION_NAMES } from '#ui/editor/layers/ko-layers.ts';
import { shapeOf } from '#ui/editor/layers/layer-boxes.ts';
import { pictureRatios } from '#ui/editor/layers/shown-layers.ts';
import { useDesign, useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow } from '#ui/kit/controls/fields.tsx';
import { TimeField } from '#ui/kit/controls/time-field.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from '../elements.module.css';
import { layerCommand, updateLayer } from '../insert-layers.ts';
import { ELEMENT_TEXTS, IMAGE_MOTION_NAMES, RANK_TEXTS } from '../ko-elements.ts';
import { cropImageToStrip } from './crop-strip.ts';
import { ColorRow, FlagRow, LayerSlider, LinesField, OpacitySlider, SelectRow } from './layer-fields.tsx';

interface SideProps {
  layer: ImageLayer | VideoLayer | BlurLayer;
  label: string;
  field?: 'w' | 'h';
  value: number;
  max: number;
}

/** A slider for one side's length, as a share of the frame. */
function SideSlider({ layer, label, field = 'w', value, max }: SideProps) {
  return (
    <LayerSlider
      layer={layer}
      label={label}
      value={value}
      min={0.03}
      max={max}
      step={0.005}
      patchFor={(share) => ({ [field]: share, brandRow: null })}
    >
      {Math.round(value * 100)}
    </LayerSlider>
  );
}

/** A picture with the frame's shape may differ from it by rounding. */
const CROPPED_TALLNESS = 1.01;

export function ImageSettings({ layer }: { layer: ImageLayer }) {
  const [isCropping, setCropping] = useState(false);
  const { aspect = '9:16' } = useDesign();
  const ratio = useStore(pictureRatios, (known) => known[layer.path] ?? 0);
  const isTallerThanFrame = ratio * shapeOf(aspect) > CROPPED_TALLNESS;
  const crop = async () => {
    setCropping(true);
    await cropImageToStrip(layer.id);
    setCropping(false);
  };
  return (
    <div className={styles.block}>
      {!layer.fill && <SideSlider layer={layer} label={ELEMENT_TEXTS.size} value={layer.w} max={0.6} />}
      <OpacitySlider layer={layer} />
      <SelectRow
        label={ELEMENT_TEXTS.motion}
        names={IMAGE_MOTION_NAMES}
        value={layer.anim}
        onPick={(anim) => updateLayer(layer, { anim })}
      />
      <FlagRow layer={layer} field="flip" label={LAYER_ACTION_NAMES.flip} />
      <FlagRow layer={layer} field="round" label={ELEMENT_TEXTS.round} />
      <FlagRow layer={layer} field="fill" label={LAYER_ACTION_NAMES.fill} />
      {isTallerThanFrame && (
        <Button busy={isCropping} onClick={crop}>
          {ELEMENT_TEXTS.strip}
        </Button>
      )}
      <p className={styles.hint}>{ELEMENT_TEXTS.dragHint}</p>
    </div>
  );
}

export function VideoSettings({ layer }: { layer: VideoLayer }) {
  const steps = useEditSteps();
  return (
    <div className={styles.block}>
      {!layer.fill && <SideSlider layer={layer} label={ELEMENT_TEXTS.size} value={layer.w} max={1} />}
      <OpacitySlider layer={layer} />
      <FieldRow label={ELEMENT_TEXTS.start}>
        <TimeField
          label={ELEMENT_TEXTS.start}
          seconds={layer.start ?? 0}
          onSend={(start) => steps.send(layerCommand(layer, { start }), `layer:${layer.id}:start`)}
        />
      </FieldRow>
      <FlagRow layer={layer} field="fill" label={LAYER_ACTION_NAMES.fill} />
      <p className={styles.hint}>{ELEMENT_TEXTS.silent}</p>
    </div>
  );
}

export function MosaicSettings({ layer }: { layer: BlurLayer }) {
  const { strength = 1 } = layer;
  return (
    <div className={styles.block}>
      <LayerSlider
        layer={layer}
        label={ELEMENT_TEXTS.strength}
        value={strength}
        min={1}
        max={MAX_BLUR_STRENGTH}
        step={0.1}
        patchFor={(next) => ({ strength: next })}
      >
        {strength.toFixed(1)}
      </LayerSlider>
      <SideSlider layer={layer} label={ELEMENT_TEXTS.width} value={layer.w} max={1} />
      <SideSlider layer={layer} label={ELEMENT_TEXTS.height} field="h" value={layer.h} max={1} />
      <p className={styles.hint}>{ELEMENT_TEXTS.dragHint}</p>
    </div>
  );
}

export function RankSettings({ layer }: { layer: RankLayer }) {
  return (
    <div className={styles.block}>
      <RankItemsField layer={layer} />
      <ColorRow
        label={RANK_TEXTS.color}
        value={layer.color ?? 'yellow'}
        commandFor={(color) => layerCommand(layer, { color })}
      />
    </div>
  );
}

const keptItems = (typed: string) => parseRankItems(typed).slice(0, MAX_RANK_ITEMS);

function RankItemsField({ layer }: { layer: RankLayer }) {
  const { aspect = '9:16' } = useDesign();
  const steps = useEditSteps();
  const field = useWritingField<HTMLTextAreaElement>('layer', layer.id);
  const [isOver, setOver] = useState(false);
  const fitting = layer.items.filter((_, place) => rankRoom(place + 1, aspect) >= 0).length;
  const warning = fitting < layer.items.length ? RANK_TEXTS.tooHigh(fitting) : isOver && RANK_TEXTS.tooMany;
  return (
    <>
      <LinesField
        ref={field}
        label={RANK_TEXTS.items}
        placeholder={RANK_TEXTS.placeholder}
        value={rankItemsText(layer.items)}
        stored={(typed) => rankItemsText(keptItems(typed))}
        onChange={(typed) => {
          const items = keptItems(typed);
          setOver(parseRankItems(typed).length > items.length);
          const y = fittedRankY(layer.y, items.length, aspect);
          steps.send(layerCommand(layer, { items, y }), `layer:${layer.id}:items`);
        }}
      />
      <p className={warning ? styles.warning : styles.hint} role="status">
        {warning || RANK_TEXTS.hint}
      </p>
    </>
  );
}
