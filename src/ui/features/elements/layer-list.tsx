import { MessageCircle } from 'lucide-react';
import { isCommentCard } from '#editing/layers/comment-cards.ts';
import { captionLabelAt } from '#editing/script/transcript-tools.ts';
import { playedFromJoined } from '#shared/clocks.ts';
import { clipSpeed, type Layer, MAX_LAYERS } from '#shared/project/project-types.ts';
import { clockText } from '#shared/time-text.ts';
import { spansWholeClip } from '#ui/editor/layers/layer-actions.ts';
import { LAYER_FACES } from '#ui/editor/layers/layer-faces.ts';
import { EffectIcon } from '#ui/editor/looks/effects/effect-picker.tsx';
import { useClip } from '#ui/editor/project/editor-store.ts';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './elements.module.css';
import { showLayer } from './insert-layers.ts';
import { ELEMENT_TEXTS } from './ko-elements.ts';
import { layerName } from './layer-name.ts';
import { LayerPicture } from './layer-picture.tsx';
import { panelView } from './panel-view.ts';

function LayerIcon({ layer }: { layer: Layer }) {
  if (layer.kind === 'effect') return <EffectIcon effect={layer.effect} size={28} />;
  const Icon = isCommentCard(layer) ? MessageCircle : LAYER_FACES[layer.kind].icon;
  return (
    <span className={styles.rowIcon}>
      <LayerPicture layer={layer} icon={<Icon size={15} />} />
    </span>
  );
}

/** Lists the layers in the order in which they appear. */
export function LayerList({ layers }: { layers: readonly Layer[] }) {
  const clip = useClip();
  const leftOut = useStore(panelView, (view) => view.leftOut);
  const clock = (seconds: number) => clockText(playedFromJoined(seconds, clipSpeed(clip)));
  return (
    <PanelSection title={ELEMENT_TEXTS.list} aside={`${layers.length}/${MAX_LAYERS}`}>
      {layers.length === 0 ? (
        <p className={styles.hint}>{ELEMENT_TEXTS.none}</p>
      ) : (
        <ul className={styles.rows} aria-label={ELEMENT_TEXTS.list}>
          {layers
            .toSorted((one, other) => one.from - other.from)
            .map((layer) => (
              <li key={layer.id}>
                <button type="button" onClick={() => showLayer(layer)}>
                  <LayerIcon layer={layer} />
                  <span className={styles.rowName}>
                    {layerName(layer, spansWholeClip(layer, clip) ? null : captionLabelAt(clip, layer.from))}
                  </span>
                  {leftOut?.includes(layer.id) && (
                    <span className={styles.warning}>{ELEMENT_TEXTS.leftOut}</span>
                  )}
                  <time>
                    {spansWholeClip(layer, clip)
                      ? ELEMENT_TEXTS.whole
                      : `${clock(layer.from)}–${clock(layer.to)}`}
                  </time>
                </button>
              </li>
            ))}
        </ul>
      )}
    </PanelSection>
  );
}
