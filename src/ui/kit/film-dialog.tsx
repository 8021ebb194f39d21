import { mediaSrc } from '#shared/media-src.ts';
import styles from './film-dialog.module.css';
import { Dialog } from './popup.tsx';

export function FilmDialog({ title, url, onClose }: { title: string; url: string; onClose: () => void }) {
  return (
    <Dialog title={title} onClose={onClose}>
      {/* biome-ignore lint/a11y/useMediaCaption: the captions are part of the picture */}
      <video className={styles.film} src={mediaSrc(url)} controls autoPlay />
    </Dialog>
  );
}
