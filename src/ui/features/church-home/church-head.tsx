import { Church as ChurchIcon } from 'lucide-react';
import { useEffect, useState } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Switch } from '#ui/kit/controls/fields.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import styles from './church-home.module.css';
import { reloadChurch, useChurch } from './church-store.ts';
import { churchReasonText, HEAD, SERVER } from './ko-church.ts';
import { useServerLack } from './server-line.tsx';

export function ChurchHead() {
  const { church, failure } = useChurch();
  const lack = useServerLack();
  const note = lack ? HEAD[lack] : failure ? churchReasonText(failure, HEAD.failures) : church?.denomination;
  return (
    <header className={styles.head}>
      <span className={styles.mark}>
        {church?.mark ? <img src={mediaSrc(church.mark.url)} alt={HEAD.mark} /> : <ChurchIcon size={22} />}
      </span>
      <div className={styles.names}>
        <strong>{church?.name || HEAD.unnamed}</strong>
        {note && <span>{note}</span>}
      </div>
      {lack === 'guest' && <Button onClick={() => void answerRefusal('auth')}>{SERVER.signIn}</Button>}
      {!lack && failure && <Button onClick={() => void reloadChurch()}>{HEAD.retry}</Button>}
      <LargeText />
    </header>
  );
}

function LargeText() {
  const [isBig, setBig] = useState(false);
  const { textSize } = qxDesktop!.church!;
  const take = (answer: { big: boolean } | null) => answer && setBig(answer.big);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the bridge never changes
  useEffect(() => {
    const read = () => void textSize().then(take, () => {});
    read();
    // Zoom can also change by keyboard or menu. The page notices that only by its new size.
    window.addEventListener('resize', read);
    return () => window.removeEventListener('resize', read);
  }, []);
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button
    <label className={styles.large}>
      {HEAD.large}
      <Switch
        label={HEAD.large}
        on={isBig}
        onToggle={async (big) => take(await pressed(textSize({ big }), 'keep'))}
      />
    </label>
  );
}
