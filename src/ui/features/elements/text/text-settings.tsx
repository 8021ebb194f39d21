import { AlignCenter, Bold, Italic } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { textLookPatch, textStyleOf, unifyTextFonts } from '#editing/layers/text-styles.ts';
import { getShortsFontConfig } from '#media/shorts-font-presets.ts';
import {
  DEFAULT_TEXT_SIZE,
  MAX_TEXT_OUTLINE,
  MAX_TEXT_SHADOW,
  MAX_TEXT_SIZE,
  MIN_TEXT_SIZE,
} from '#shared/project/layers/layer-kinds.ts';
import type { TextLayer } from '#shared/project/project-types.ts';
import { useWritingField } from '#ui/editor/controls/writing-field.ts';
import { useDesign, useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { editor, useClip } from '#ui/editor/project/editor-store.ts';
import { FontPick } from '#ui/features/fonts/font-pick.tsx';
import { fontValueOf, textFontPatch } from '#ui/features/fonts/font-use.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import styles from '../elements.module.css';
import { layerCommand, textInFrame, updateLayer } from '../insert-layers.ts';
import { ELEMENT_TEXTS, ENTRANCE_NAMES, SPOT_NAMES, TEXT_TEXTS } from '../ko-elements.ts';
import { ColorRow, LayerSlider, LinesField, OpacitySlider, SelectRow } from '../settings/layer-fields.tsx';
import { stageDocument } from '../stage-facts.ts';
import { saveStyle } from './saved-styles.ts';
import { SavedStyleChips } from './style-chips.tsx';

const MAX_NAME_CHARS = 40;
type Props = { layer: TextLayer };

export function TextSettings({ layer }: Props) {
  const { size = DEFAULT_TEXT_SIZE, brandRow } = layer;
  return (
    <>
      <div className={styles.block}>
        <Words layer={layer} />
        <Font layer={layer} />
        <LayerSlider
          layer={layer}
          label={ELEMENT_TEXTS.size}
          value={size}
          min={MIN_TEXT_SIZE}
          max={MAX_TEXT_SIZE}
          patchFor={(next) => ({ size: next, brandRow: null })}
        >
          {size}
        </LayerSlider>
        <ColorRow
          label={TEXT_TEXTS.color}
          value={layer.color ?? 'white'}
          commandFor={(color) => layerCommand(layer, { color })}
        />
        <Shape layer={layer} />
        <SelectRow
          label={TEXT_TEXTS.entrance}
          names={ENTRANCE_NAMES}
          value={layer.anim}
          onPick={(anim) => updateLayer(layer, { anim })}
        />
        {brandRow && (
          <SelectRow
            label={TEXT_TEXTS.spot}
            names={SPOT_NAMES}
            value={brandRow.spot}
            onPick={(spot) => updateLayer(layer, { brandRow: spot && { ...brandRow, spot } })}
          />
        )}
        <OpacitySlider layer={layer} />
      </div>
      <Decorations layer={layer} />
      <Styles layer={layer} />
    </>
  );
}

function Words({ layer }: Props) {
  const field = useWritingField<HTMLTextAreaElement>('layer', layer.id);
  const steps = useEditSteps();
  return (
    <LinesField
      ref={field}
      label={TEXT_TEXTS.words}
      value={layer.text}
      stored={(typed) => (typed.trim() ? textInFrame(layer, typed) : '')}
      onChange={(typed) =>
        steps.send(layerCommand(layer, { text: textInFrame(layer, typed) }), `layer:${layer.id}:text`)
      }
    />
  );
}

function Font({ layer }: Props) {
  const clip = useClip();
  const others = unifyTextFonts(clip, layer.id);
  const unify = () => editor.say(TEXT_TEXTS.unified(others.length), { undo: editor.dispatchAll(others) });
  return (
    <>
      <FontPick
        label={TEXT_TEXTS.font}
        value={fontValueOf(layer.fontPreset ?? clip.design.captionFontPreset, layer.fontFamily)}
        onPick={(font) => updateLayer(layer, textFontPatch(font))}
      />
      {others.length > 0 && <Button onClick={unify}>{TEXT_TEXTS.unify}</Button>}
    </>
  );
}

function Shape({ layer }: Props) {
  const { captionFontPreset } = useDesign();
  const isCentred = layer.align === 'center';
  // The layer's x is the text's middle or its left edge, so it changes to keep the text in place.
  const toggleAlign = () => {
    const half = (stageDocument()?.captions?.layerRects[layer.id]?.w ?? 0) / 2;
    const x = layer.x + (isCentred ? -half : half);
    updateLayer(layer, { align: isCentred ? null : 'center', x, brandRow: null });
  };
  const isThin =
    layer.fontFamily !== undefined ||
    getShortsFontConfig(layer.fontPreset ?? captionFontPreset).captionBold === 0;
  const flag = (field: 'bold' | 'italic', Icon: typeof Bold) => (
    <IconButton
      icon={<Icon size={16} />}
      label={TEXT_TEXTS[field]}
      pressed={layer[field] === true}
      onClick={() => updateLayer(layer, { [field]: layer[field] ? null : true })}
    />
  );
  return (
    <LookRow label={TEXT_TEXTS.shape}>
      <div className={styles.line}>
        {isThin && flag('bold', Bold)}
        {flag('italic', Italic)}
        <IconButton
          icon={<AlignCenter size={16} />}
          label={TEXT_TEXTS.center}
          pressed={isCentred}
          onClick={toggleAlign}
        />
      </div>
    </LookRow>
  );
}

function Decorations({ layer }: Props) {
  const { box, outline, shadow } = layer;
  return (
    <>
      <PanelSection
        title={TEXT_TEXTS.box}
        on={box !== undefined}
        onToggle={(on) => updateLayer(layer, { box: !on ? null : layer.color === 'ink' ? 'white' : 'ink' })}
      >
        {box && (
          <ColorRow
            label={TEXT_TEXTS.colorOf(TEXT_TEXTS.box)}
            value={box}
            commandFor={(color) => layerCommand(layer, { box: color })}
          />
        )}
      </PanelSection>
      <PanelSection
        title={TEXT_TEXTS.outline}
        on={outline !== undefined && !box}
        disabled={box !== undefined}
        aside={box && TEXT_TEXTS.boxed}
        onToggle={(on) => updateLayer(layer, { outline: on ? { color: 'ink', width: 6 } : null })}
      >
        {outline && !box && (
          <>
            <ColorRow
              label={TEXT_TEXTS.colorOf(TEXT_TEXTS.outline)}
              value={outline.color}
              commandFor={(color) => layerCommand(layer, { outline: { ...outline, color } })}
            />
            <LayerSlider
              layer={layer}
              label={TEXT_TEXTS.outlineWidth}
              value={outline.width}
              min={0}
              max={MAX_TEXT_OUTLINE}
              patchFor={(width) => ({ outline: { ...outline, width } })}
            >
              {outline.width}
            </LayerSlider>
          </>
        )}
      </PanelSection>
      <PanelSection
        title={TEXT_TEXTS.shadow}
        on={shadow !== undefined}
        onToggle={(on) => updateLayer(layer, { shadow: on ? { color: 'ink', depth: 4 } : null })}
      >
        {shadow && (
          <>
            <ColorRow
              label={TEXT_TEXTS.colorOf(TEXT_TEXTS.shadow)}
              value={shadow.color}
              commandFor={(color) => layerCommand(layer, { shadow: { ...shadow, color } })}
            />
            <LayerSlider
              layer={layer}
              label={TEXT_TEXTS.shadowDepth}
              value={shadow.depth}
              min={0}
              max={MAX_TEXT_SHADOW}
              patchFor={(depth) => ({ shadow: { ...shadow, depth } })}
            >
              {shadow.depth}
            </LayerSlider>
          </>
        )}
      </PanelSection>
    </>
  );
}

function Styles({ layer }: Props) {
  const [name, setName] = useState('');
  const save = async (event: FormEvent) => {
    event.preventDefault();
    const title = (name.trim() || layer.text).replace(/\s+/g, ' ').slice(0, MAX_NAME_CHARS).trim();
    if (!(await saveStyle(title, textStyleOf(layer)))) return;
    setName('');
    editor.say(TEXT_TEXTS.saved);
  };
  return (
    <PanelSection title={TEXT_TEXTS.mine}>
      <SavedStyleChips onPick={(look) => updateLayer(layer, textLookPatch(look))} />
      <form className={styles.form} onSubmit={save}>
        <TextField
          label={TEXT_TEXTS.name}
          placeholder={TEXT_TEXTS.name}
          maxLength={MAX_NAME_CHARS}
          value={name}
          onChange={setName}
        />
        <Button type="submit">{TEXT_TEXTS.save}</Button>
      </form>
    </PanelSection>
  );
}
