/*
 * Renders the full view of one library video: the player, the file's state, the buttons that act
 * on it and a list of facts. Relinking and hiding go through the shared library object, which
 * reads the list again afterwards. The screen then looks the item up in the new list, so this view
 * keeps no copy of its own.
 */
import { ArrowLeft } from 'lucide-react';
import type { LibraryItem } from '#exports/library/requests.ts';
import { clockText } from '#shared/time-text.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FilmPlayer } from '#ui/kit/films/film-player.tsx';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { FileTools, isLost, STATE_ICONS, StateChip } from './film-row.tsx';
import { LIBRARY } from './ko-export-library.ts';
import styles from './library.module.css';
import { projectLabel } from './library-list.ts';
import type { Library } from './use-library.ts';

export function FilmDetail({
  item,
  library,
  onBack,
}: {
  item: LibraryItem;
  library: Library;
  onBack: () => void;
}) {
  const { title, url, durationSeconds, width, height } = item;
  const { facts: names } = LIBRARY;
  // Entries with a falsy value are dropped, so a missing duration removes its line instead of
  // printing "null". A width of 1080 and a height of 1920 give "1080 × 1920"; if either is
  // missing, the picture line is left out.
  const facts = [
    [names.project, projectLabel(item)],
    [names.made, new Date(item.doneAt).toLocaleString('ko', { dateStyle: 'long', timeStyle: 'short' })],
    [names.length, durationSeconds && clockText(durationSeconds)],
    [names.picture, width && height && `${width} × ${height}`],
    [names.size, sizeText(item.size)],
    [names.path, item.path],
    [names.text, item.text.replaceAll('\n', ' ')],
  ].filter(([, value]) => value);
  // Fills the player's place when the item has no url to play.
  const Icon = STATE_ICONS[item.fileState];
  return (
    <section className={styles.detail} aria-label={title}>
      <Button kind="quiet" icon={<ArrowLeft size={16} />} autoFocus onClick={onBack}>
        {LIBRARY.back}
      </Button>
      <div className={styles.player}>{url ? <FilmPlayer url={url} /> : <Icon size={32} />}</div>
      <div className={styles.facts}>
        <h2>{title}</h2>
        <StateChip item={item} />
        <div className={styles.buttons}>
          {isLost(item) && (
            <Button kind="main" onClick={() => library.relink(item)}>
              {LIBRARY.relink}
            </Button>
          )}
          <FileTools item={item} library={library} withNames />
        </div>
        <dl>
          {facts.map(([name, value]) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      </div>
    </section>
  );
}
