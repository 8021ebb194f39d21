import { go } from '#ui/places/place.ts';
import { useRegistered } from '#ui/places/register.ts';
import styles from './church-home.module.css';
import { SERVER, TILES_TITLE } from './ko-church.ts';
import { useServerLack } from './server-line.tsx';

/** One tile for each screen that has a `tile`. They open even without a server, because local work remains possible. */
export function ChurchTiles() {
  const screens = useRegistered('screens').filter(({ row, tile }) => row && tile);
  const lack = useServerLack();
  if (screens.length === 0) return null;
  return (
    <section className={styles.area} aria-label={TILES_TITLE}>
      <h2>{TILES_TITLE}</h2>
      <ul className={styles.tiles}>
        {screens.map(({ id, row, tile }) => {
          const { name, icon: Icon } = row!;
          const { text, needsServer } = tile!;
          return (
            <li key={id}>
              <button type="button" className={styles.tile} onClick={() => go({ screen: id })}>
                <span className={styles.icon}>
                  <Icon size={20} />
                </span>
                <span className={styles.names}>
                  <strong>{name}</strong>
                  <span>{text}</span>
                  {lack && needsServer && <small>{SERVER[lack](needsServer)}</small>}
                </span>
              </button>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
