/*
 * Draws one row of a music list: a listen button, a button that picks the track, the track's
 * length and a star for the favourite. The row keeps no state of its own. Favourites, genres and
 * downloads are read from stores, and clicks go out to the picker, the preview and the favourites.
 */
import { Check, Star } from 'lucide-react';
import type { MusicTrack } from '#media/music/types.ts';
import { clockText } from '#shared/time-text.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { MUSIC_TEXTS } from './ko-sound.ts';
import { previewMusicTrack } from './listening.ts';
import type { MusicPicker } from './music-picker.ts';
import { musicGenres, musicTaste, toggleFavourite } from './music-store.ts';
import styles from './sound.module.css';
import { ListenButton } from './sound-controls.tsx';

interface TrackRowProps {
  track: MusicTrack;
  /** Shown instead of the track's details. */
  why?: string;
  isPicked: boolean;
  picker: MusicPicker;
}

export function TrackRow({ track, why, isPicked, picker }: TrackRowProps) {
  const { id, label, title, mood, seconds } = track;
  const isFavourite = useStore(musicTaste, ({ favorites }) => favorites.includes(id));
  // Undefined means that no download is noted. A ratio of 0 already counts as one, so the progress
  // text below is chosen by comparing with undefined.
  const ratio = useStore(picker.state, ({ downloads }) => downloads[id]);
  const genre = useStore(musicGenres, (genres) => genres.find((each) => each.id === track.genre)?.label);
  // Conditions that don't hold leave false or undefined in this list; the next step drops them.
  const facts =
    track.source === 'user'
      ? [MUSIC_TEXTS.mine]
      : [title !== label && title, genre, mood, track.remote && !track.cached && MUSIC_TEXTS.toFetch];
  // An empty `why` also falls through to the facts. The Set keeps a text once when two facts are
  // the same, for example a mood that equals the genre.
  const line = why || [...new Set(facts)].filter(Boolean).join(' · ');
  return (
    <li className={styles.row} data-picked={isPicked || undefined}>
      <ListenButton id={id} name={label} onToggle={() => previewMusicTrack(id)} />
      <button
        type="button"
        className={styles.track}
        aria-label={label}
        aria-pressed={isPicked}
        onClick={() => picker.pickMusicTrack(track)}
      >
        <strong>{label}</strong>
        <small>{ratio === undefined ? line : MUSIC_TEXTS.fetching(runningPercent(ratio * 100))}</small>
      </button>
      {isPicked && <Check size={15} className={styles.check} />}
      {seconds !== undefined && <small className="figures">{clockText(seconds)}</small>}
      <IconButton
        label={MUSIC_TEXTS.favourite(label)}
        icon={<Star size={14} fill={isFavourite ? 'currentColor' : 'none'} />}
        pressed={isFavourite}
        onClick={() => toggleFavourite(id)}
      />
    </li>
  );
}
