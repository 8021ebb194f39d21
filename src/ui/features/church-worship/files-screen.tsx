import { FolderOpen, Music4 } from 'lucide-react';
import type { ComponentProps } from 'react';
import type { WorshipFiles } from '#church/worship/requests.ts';
import { clockText } from '#shared/time-text.ts';
import { ScreenHead } from '#ui/features/church-home/screen-head.tsx';
import { ServerLine } from '#ui/features/church-home/server-line.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { classes } from '#ui/kit/controls/classes.ts';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Chip, PanelState } from '#ui/kit/controls/panel.tsx';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { go } from '#ui/places/place.ts';
import styles from './files.module.css';
import { AI, FILES } from './ko-worship.ts';
import { takeFiles, taking } from './take-files.ts';

interface FileRowProps {
  camera?: number;
  name: string;
  seconds?: number | null;
  tone?: ComponentProps<typeof Chip>['tone'];
  state: string;
}

function FileRow({ camera, name, seconds, tone, state }: FileRowProps) {
  return (
    <li>
      <span>{camera && FILES.camera(camera)}</span>
      <strong title={name}>{name}</strong>
      <span className="figures">{seconds && clockText(seconds)}</span>
      <Chip tone={tone}>{state}</Chip>
    </li>
  );
}

function Taken({ main, angles, unsynced, skipped = [], projectId }: WorshipFiles & { projectId: string }) {
  const { durationSeconds, hasAudio } = main.mediaInfo ?? {};
  const clear = () => taking.set({ taken: null });
  const open = () => {
    go({ screen: 'editor', projectId });
    clear();
  };
  return (
    <section className={styles.taken}>
      <h2>{FILES.ready(angles.length + 1)}</h2>
      <ul>
        <FileRow
          camera={1}
          name={main.name}
          seconds={durationSeconds}
          tone={hasAudio ? 'accent' : 'warn'}
          state={hasAudio ? FILES.main : FILES.silent}
        />
        {angles.map(({ id, name, durationSeconds: seconds }, index) => (
          <FileRow
            key={id}
            camera={index + 2}
            name={name}
            seconds={seconds}
            tone={unsynced.includes(id) ? 'warn' : 'ok'}
            state={unsynced.includes(id) ? FILES.unsynced : FILES.synced}
          />
        ))}
        {[...new Set(skipped)].map((name) => (
          <FileRow key={name} name={name} state={FILES.skipped} />
        ))}
      </ul>
      {angles.length > unsynced.length && <p>{FILES.camerasHelp}</p>}
      {unsynced.length > 0 && <p>{FILES.unsyncedHelp}</p>}
      {skipped.length > 0 && <p>{FILES.skippedHelp}</p>}
      <footer>
        <Button size="large" onClick={clear}>
          {FILES.again}
        </Button>
        <Button kind="main" size="large" onClick={open}>
          {FILES.open}
        </Button>
      </footer>
    </section>
  );
}

export function FilesScreen() {
  const { isBusy, conversion, outcome, taken } = useStore(taking, (state) => state);
  const isOver = useFileDrop(takeFiles);
  const stop = { label: FILES.stop, onClick: () => void qxDesktop!.church!.intakeCancel() };
  return (
    <div className={styles.screen}>
      <ScreenHead title={FILES.title} hint={FILES.about} />
      {taken ? (
        <Taken {...taken} />
      ) : (
        <div className={classes(styles.zone, isOver && !isBusy && styles.over)}>
          {isBusy ? (
            <PanelState
              kind="busy"
              title={conversion ? FILES.converting : FILES.working}
              percent={conversion?.percent}
              action={conversion ? stop : undefined}
            />
          ) : (
            <>
              <Music4 size={28} />
              <h2>{FILES.drop}</h2>
              <Button kind="main" size="large" icon={<FolderOpen size={16} />} onClick={() => takeFiles()}>
                {FILES.pick}
              </Button>
              <p>{FILES.limits}</p>
              <OutcomeLine outcome={outcome} />
            </>
          )}
        </div>
      )}
      {!taken && (
        <ol className={styles.steps}>
          {FILES.steps.map(([name, text], index) => (
            <li key={name}>
              <strong>{`${index + 1}. ${name}`}</strong>
              <p>{text}</p>
            </li>
          ))}
        </ol>
      )}
      <ServerLine what={AI.what} />
    </div>
  );
}
