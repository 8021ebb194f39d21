import { ChartBarDecreasing, Clapperboard, Film, Grid3x3, Image, MessageCircle, Type } from 'lucide-react';
import { isCommentCard } from '#editing/layers/comment-cards.ts';
import { motionRow } from '#motion/rows.ts';
import { playedFromJoined } from '#shared/clocks.ts';
import { clockText } from '#shared/project/chapters.ts';
import type { LayerEffect } from '#shared/project/effect-catalogue.ts';
import { clipSpeed, type Layer, MAX_LAYERS } from '#shared/project/project-types.ts';
import { useClip } from '#ui/editor/editor-store.ts';
import { LAYER_KIND_NAMES } from '#ui/editor/ko-layers.ts';
import { spansWholeClip } from '#ui/editor/layer-actions.ts';
import { EffectIcon } from '#ui/features/looks/effects/effect-picker.tsx';
import { EFFECT_NAMES } from '#ui/features/looks/effects/ko-effects.ts';
import { PanelSection } from '#ui/kit/panel.tsx';
import styles from './elements.module.css';
import { showLayer } from './insert-layers.ts';
import { ELEMENT_TEXTS } from './ko-elements.ts';

const ICONS = {
  text: Type,
  image: Image,
  video: Film,
  blur: Grid3x3,
  rank: ChartBarDecreasing,
  motion: Clapperboard,
};

export const layerKindName = (layer: Layer) =>
  (layer.kind === 'motion' && motionRow(layer.template)?.name) || LAYER_KIND_NAMES[layer.kind];

function layerName(layer: Layer): string | undefined {
  switch (layer.kind) {
    case 'text':
      return layer.text;
    case 'effect':
      return EFFECT_NAMES[layer.effect as LayerEffect];
    case 'rank':
      return layer.items.map(({ label }) => label).join(' · ');
    case 'motion':
      return layer.lines[isCommentCard(layer) ? 1 : 0];
    default:
      return undefined;
  }
}

function LayerIcon({ layer }: { layer: Layer }) {
  if (layer.kind === 'effect') return <EffectIcon effect={layer.effect} size={28} />;
  const Icon = isCommentCard(layer) ? MessageCircle : ICONS[layer.kind];
  return (
    <span className={styles.rowIcon}>
      <Icon size={15} />
    </span>
  );
}

/** In the order in which they come on. */
export function LayerList({ layers }: { layers: readonly Layer[] }) {
  const clip = useClip();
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
                  <span className={styles.rowName}>{layerName(layer) ?? layerKindName(layer)}</span>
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
