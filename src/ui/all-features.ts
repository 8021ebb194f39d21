// Finds every feature's own file and registers what it brings.
import type { Feature } from '#ui/places/feature.ts';
import { registerFeatures } from '#ui/places/register.ts';

const features = import.meta.glob<Feature>('./features/*/*.feature.ts', { eager: true, import: 'feature' });

registerFeatures(Object.values(features));
