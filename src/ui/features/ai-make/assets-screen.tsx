import { useState } from 'react';
import { Switch } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine, SettingRow } from '#ui/kit/controls/form.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './ai-make.module.css';
import { aiMake } from './ai-store.ts';
import { AI_TEXTS } from './ko-ai-make.ts';
import { MadeList } from './made-list.tsx';
import { MakeForm } from './make-form.tsx';
import { chooseShare } from './make-runner.ts';

/** Lets the user share results. There is no other switch for this. */
function ShareRow() {
  const on = useStore(aiMake, ({ features }) => features?.share === true);
  const [isSaved, setSaved] = useState(true);
  return (
    <div>
      <SettingRow name={AI_TEXTS.share} note={AI_TEXTS.shareNote}>
        <Switch
          label={AI_TEXTS.share}
          on={on}
          onToggle={(wanted) => void chooseShare(wanted).then(setSaved)}
        />
      </SettingRow>
      <OutcomeLine outcome={isSaved ? null : { text: AI_TEXTS.shareFailed, failed: true }} />
    </div>
  );
}

export function AssetsScreen() {
  return (
    <div className={styles.screen}>
      <header>
        <h1>{AI_TEXTS.screen}</h1>
        <p>{AI_TEXTS.screenHint}</p>
      </header>
      <section className={styles.card}>
        <MakeForm />
      </section>
      <section className={styles.card}>
        <h2>{AI_TEXTS.results}</h2>
        <MadeList />
      </section>
      <ShareRow />
    </div>
  );
}
