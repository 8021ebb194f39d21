/*
 * Lays out the home screen: a side column with the entry for the current page, and a main area
 * with a heading and a zone for a video. It keeps no state; the brand text is read from
 * `document.title` at each render.
 */
import { House } from 'lucide-react';
import { HOME } from '../../copy/ko-home.ts';
import { Button } from '../kit/button.tsx';
import styles from './home-screen.module.css';

export function HomeScreen() {
  return (
    <div className={styles.screen}>
      <nav className={styles.side}>
        <span className={styles.brand}>{document.title}</span>
        <button type="button" className={styles.row} aria-current="page">
          <House size={16} />
          {HOME.home}
        </button>
      </nav>
      <main className={styles.body}>
        <div className={styles.inner}>
          <h1>{HOME.title}</h1>
          <section className={styles.zone}>
            <strong>{HOME.drop}</strong>
            <Button kind="main" size="large">
              {HOME.pick}
            </Button>
          </section>
        </div>
      </main>
    </div>
  );
}
