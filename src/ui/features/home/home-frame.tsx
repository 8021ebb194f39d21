import type { CSSProperties, ReactNode } from 'react';
import type { Screen } from '#ui/places/feature.ts';
import { go } from '#ui/places/place.ts';
import { Parts, Slot } from '#ui/places/placed.tsx';
import { useRegistered } from '#ui/places/register.ts';
import styles from './home.module.css';
import { HOME } from './ko-home.ts';

export function HomeFrame({ screenId, children }: { screenId: string; children: ReactNode }) {
  const lines = useRegistered('homeLines');
  return (
    <div className={styles.screen}>
      <nav className={styles.side} aria-label={HOME.nav}>
        <div className={styles.top}>
          <span className={styles.brand}>{document.title}</span>
          <Slot name="home-head" props={{}} failure="none" />
        </div>
        <HomeNavRows screenId={screenId} />
        <div className={styles.foot}>
          <Parts parts={lines} props={{}} failure="none" />
        </div>
      </nav>
      <main key={screenId} className={styles.body}>
        <div className={styles.inner}>{children}</div>
      </main>
    </div>
  );
}

const groupOf = ({ order }: Screen) => Math.floor(order / 100);

function HomeNavRows({ screenId }: { screenId: string }) {
  const screens = useRegistered('screens').filter(({ row }) => row);
  return (
    <div className={styles.rows} style={{ '--count': screens.length } as CSSProperties}>
      {[...new Set(screens.map(groupOf))].map((group) => (
        <ul key={group} className={styles.group}>
          {screens
            .filter((screen) => groupOf(screen) === group)
            .map(({ id, row }) => {
              const { name, icon: Icon, help } = row!;
              return (
                <li key={id}>
                  <button
                    type="button"
                    className={styles.row}
                    title={help}
                    aria-current={id === screenId ? 'page' : undefined}
                    onClick={() => go({ screen: id })}
                  >
                    <Icon size={16} />
                    {name}
                  </button>
                </li>
              );
            })}
        </ul>
      ))}
    </div>
  );
}
