import { expect, test } from 'vitest';
import { LAYER_KIND_KEYS } from '#shared/project/layers/layer-kinds.ts';
import type { Feature } from '#ui/places/feature.ts';

test('every kind of layer has a card, whose id is the kind, and settings in the tab 요소', () => {
  const features = Object.values(
    import.meta.glob<Feature>('../*/*.feature.ts', { eager: true, import: 'feature' }),
  );
  const cards = features.flatMap(({ elements = [] }) => elements.map(({ id }) => id));
  const settings = features.flatMap(({ layerSettings = [] }) => layerSettings.map(({ kind }) => kind));
  expect(LAYER_KIND_KEYS.filter((kind) => !cards.includes(kind))).toEqual([]);
  expect(LAYER_KIND_KEYS.filter((kind) => !settings.includes(kind))).toEqual([]);
});
