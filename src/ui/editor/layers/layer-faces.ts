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

/** The name and icon of each kind: on its card, in lists and on the timeline. */
export const LAYER_FACES: Record<LayerKind, { name: string; icon: LucideIcon }> = {
  text: { name: '글자', icon: Type },
  image: { name: '이미지', icon: Image },
  video: { name: '영상', icon: Film },
  blur: { name: '모자이크', icon: Grid3x3 },
  effect: { name: '효과', icon: Sparkles },
  rank: { name: '순위', icon: ChartBarDecreasing },
  motion: { name: '모션', icon: Clapperboard },
};
