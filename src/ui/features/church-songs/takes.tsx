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

function Take({ song, isBusy }: { song: HeardSong; isBusy: boolean }) {
  const [isAsking, setAsking] = useState(false);
  const off = isBusy && SONGS.busy;
  return (
    <>
      <ul className={styles.takes}>
        {song.versions.map(({ index, url, kept }) => (
          <li key={index} aria-label={TAKES.names[index]}>
            <strong>{TAKES.names[index]}</strong>
            {/* biome-ignore lint/a11y/useMediaCaption: the lyrics stand above it */}
            <audio
              src={url}
              controls
              controlsList="nodownload noplaybackrate"
              aria-label={TAKES.names[index]}
            />
            {kept ? (
              <Button
                icon={<FolderOpen size={15} />}
                onClick={() => pressed(church().songReveal({ path: kept.path }), 'file')}
              >
                {TAKES.reveal}
              </Button>
            ) : (
              <Button off={off} onClick={() => keepVersion(song, index)}>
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
          onRisk={() => dropSong(song)}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  );
}

/** Several songs are there when one has arrived that nobody was waiting for. */
export function Takes({ heard, isBusy }: { heard: readonly HeardSong[]; isBusy: boolean }) {
  const list = useRef<HTMLDivElement>(null);
  const shown = useRef<readonly string[]>([]);
  useEffect(() => {
    const ids = heard.map(({ takeId }) => takeId);
    // A song that joins others has arrived by itself, and the user may be listening to one of them.
    if (!ids.some((id) => shown.current.includes(id))) list.current?.scrollIntoView({ block: 'nearest' });
    shown.current = ids;
  }, [heard]);
  const pauseOthers = ({ target }: SyntheticEvent) => {
    for (const player of list.current!.querySelectorAll('audio')) if (player !== target) player.pause();
  };
  const notes = [
    heard.some(({ isUnstored }) => isUnstored) && TAKES.unstored,
    heard[0]?.missed && TAKES.missed,
    TAKES.hint,
  ];
  const hint = notes.filter(Boolean).join('. ');
  return (
    <Step step="keep" title={TAKES.title} hint={hint}>
      <div ref={list} className={styles.takes} onPlayCapture={pauseOthers}>
        {heard.map((song) => (
          <Take key={song.takeId} song={song} isBusy={isBusy} />
        ))}
      </div>
    </Step>
  );
}
