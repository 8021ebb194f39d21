import { mediaSrc } from '#shared/media-src.ts';
import styles from './film-dialog.module.css';
import { Dialog } from './popup.tsx';

interface FilmDialogProps {
  title: string;
  url: string;
  /** What the film lacks. */
  note?: string;
  onClose: () => void;
}

export function FilmDialog({ title, url, note, onClose }: FilmDialogProps) {
  return (
    <Dialog title={title} onClose={onClose}>
      {/* biome-ignore lint/a11y/useMediaCaption: the captions are part of the picture */}
      <video className={styles.film} src={mediaSrc(url)} controls autoPlay />
      {note && <p role="status">{note}</p>}
    </Dialog>
  );
}
