import { Film, Image, Images, type LucideIcon, Type, Video, WandSparkles } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ScenePick } from '#shared/scratch/plan.ts';
import styles from './scratch.module.css';

const ICONS: Record<ScenePick, LucideIcon> = {
  photo: Image,
  stock: Images,
  image: WandSparkles,
  video: Video,
  i2v: Video,
  card: Type,
  'own-video': Film,
};

export function ScenePicture({
  pick,
  src,
  children,
}: {
  pick: ScenePick;
  src?: string | null;
  children?: ReactNode;
}) {
  const Icon = ICONS[pick];
  return (
    <div className={styles.picture}>
      {src ? <img src={src} alt="" draggable={false} /> : !children && <Icon size={18} />}
      {children}
    </div>
  );
}
