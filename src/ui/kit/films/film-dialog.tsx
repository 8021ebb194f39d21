import { Dialog } from '../popups/popup.tsx';
import styles from './film-dialog.module.css';
import { FilmPlayer } from './film-player.tsx';

interface FilmDialogProps {
  title: string;
  url: string;
  /** Tells the user what is missing from the video. */
  note?: string;
  onClose: () => void;
}

export function FilmDialog({ title, url, note, onClose }: FilmDialogProps) {
  return (
    <Dialog title={title} onClose={onClose}>
      <FilmPlayer className={styles.film} url={url} autoPlay />
      {note && <p role="status">{note}</p>}
    </Dialog>
  );
}
