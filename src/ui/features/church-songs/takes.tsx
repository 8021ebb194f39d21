import { FolderOpen, Trash2 } from 'lucide-react';
import { type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { church } from '#ui/features/church-thumbs/core-calls.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { RiskDialog } from '#ui/kit/popups/popup.tsx';
import { SONGS, TAKES } from './ko-songs.ts';
import { dropSong, type HeardSong, keepVersion } from './song-store.ts';
import styles from './songs.module.css';
import { Step } from './step.tsx';

export function Takes({ heard, isBusy }: { heard: HeardSong; isBusy: boolean }) {
  const list = useRef<HTMLUListElement>(null);
  const [isAsking, setAsking] = useState(false);
  const off = isBusy && SONGS.busy;
  useEffect(() => void list.current?.scrollIntoView({ block: 'nearest' }), []);
  const pauseOthers = ({ target }: SyntheticEvent) => {
    for (const player of list.current!.querySelectorAll('audio')) if (player !== target) player.pause();
  };
  const drop = () => dropSong(heard);
  return (
    <Step step="keep" title={TAKES.title} hint={heard.missed ? `${TAKES.missed}. ${TAKES.hint}` : TAKES.hint}>
      <ul ref={list} className={styles.takes}>
        {heard.versions.map(({ index, url, kept }) => (
          <li key={index} aria-label={TAKES.names[index]}>
            <strong>{TAKES.names[index]}</strong>
            {/* biome-ignore lint/a11y/useMediaCaption: the lyrics stand above it */}
            <audio
              src={url}
              controls
              controlsList="nodownload noplaybackrate"
              aria-label={TAKES.names[index]}
              onPlay={pauseOthers}
            />
            {kept ? (
              <Button
                icon={<FolderOpen size={15} />}
                onClick={() => pressed(church().songReveal({ path: kept.path }), 'file')}
              >
                {TAKES.reveal}
              </Button>
            ) : (
              <Button off={off} onClick={() => keepVersion(heard, index)}>
                {TAKES.keep}
              </Button>
            )}
            {kept && <OutcomeLine outcome={{ text: TAKES.kept(kept.file) }} />}
          </li>
        ))}
      </ul>
      <div className={styles.actions}>
        <Button kind="quiet" icon={<Trash2 size={15} />} off={off} onClick={() => setAsking(true)}>
          {TAKES.drop}
        </Button>
      </div>
      {isAsking && (
        <RiskDialog
          title={TAKES.dropAsk}
          text={TAKES.dropHint}
          safe={TAKES.cancel}
          risk={TAKES.dropYes}
          onRisk={drop}
          onClose={() => setAsking(false)}
        />
      )}
    </Step>
  );
}
