import { ChevronLeft, Trash2 } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import type { Layer } from '#shared/project/project-types.ts';
import { LAYER_BLOCK_TEXTS } from '#ui/editor/layers/ko-layers.ts';
import { useDesign } from '#ui/editor/looks/edit-look.ts';
import { editor, useEditor, usePickedId } from '#ui/editor/project/editor-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Part } from '#ui/places/feature.ts';
import { Parts, Placed } from '#ui/places/placed.tsx';
import { useRegistered } from '#ui/places/register.ts';
import { dropSecondClick, ElementCards } from './element-cards.tsx';
import styles from './elements.module.css';
import { ELEMENT_TEXTS } from './ko-elements.ts';
import { LayerList } from './layer-list.tsx';
import { layerKindName } from './layer-name.ts';
import { panelView, showElementList } from './panel-view.ts';
import { LayerTime } from './settings/layer-time.tsx';

const closePicker = () => panelView.set({ picker: null });
/** Shows the selected layer's settings, or an open picker, or everything that can be added and the existing layers. */
export function ElementsPanel() {
  const { layers = [] } = useDesign();
  const layerId = usePickedId('layer');
  const pickerId = useStore(panelView, ({ picker }) => picker);
  const card = useRegistered('elements').find(({ id }) => id === pickerId);
  const layer = layers.find(({ id }) => id === layerId);
  useEffect(() => (layerId ? closePicker() : closePicker), [layerId]);

  if (layer) return <PickedLayer key={layer.id} layer={layer} />;
  if (card?.picker) {
    return (
      <>
        <Head title={card.name} />
        <div className={styles.picker} onClickCapture={dropSecondClick}>
          <Placed id={`element ${card.id}`} view={card.picker} props={{}} failure="line" />
        </div>
      </>
    );
  }
  return (
    <>
      <ElementCards />
      <LayerList layers={layers} />
    </>
  );
}

const scrollToTop = (head: HTMLElement | null) => head?.parentElement?.scrollTo({ top: 0 });

function Head({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <header ref={scrollToTop} className={styles.head}>
      <Button
        kind="quiet"
        icon={<ChevronLeft size={16} />}
        aria-label={ELEMENT_TEXTS.back}
        onClick={showElementList}
      >
        {ELEMENT_TEXTS.listShort}
      </Button>
      <h3>{title}</h3>
      {children}
    </header>
  );
}

function PickedLayer({ layer }: { layer: Layer }) {
  const isLocked = useEditor(({ layersLocked }) => layersLocked);
  const parts = useRegistered('layerSettings').filter(({ kind }) => kind === layer.kind);
  const remove = () => {
    editor.dispatch({ type: 'remove-layer', clipId: editor.get().clip!.id, layerId: layer.id });
    editor.say(ELEMENT_TEXTS.removed, { undo: true });
  };
  return (
    <>
      <Head title={layerKindName(layer)}>
        {isLocked && <span className={styles.warning}>{LAYER_BLOCK_TEXTS.locked}</span>}
        <IconButton
          icon={<Trash2 size={16} />}
          label={ELEMENT_TEXTS.remove}
          off={isLocked && LAYER_BLOCK_TEXTS.locked}
          onClick={remove}
        />
      </Head>
      <div className={styles.settings} inert={isLocked}>
        <Parts parts={parts as Part<{ layer: Layer }>[]} props={{ layer }} failure="line" />
        <LayerTime layer={layer} />
      </div>
    </>
  );
}
