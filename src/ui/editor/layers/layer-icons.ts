import {
  ChartBarDecreasing,
  Clapperboard,
  Film,
  Grid3x3,
  Image,
  type LucideIcon,
  Sparkles,
  Type,
} from 'lucide-react';
import type { LayerKind } from '#shared/project/project-types.ts';

/** Shown in lists and on the timeline for layers without a picture. */
export const LAYER_ICONS: Record<LayerKind, LucideIcon> = {
  text: Type,
  image: Image,
  video: Film,
  blur: Grid3x3,
  effect: Sparkles,
  rank: ChartBarDecreasing,
  motion: Clapperboard,
};
