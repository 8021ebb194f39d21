import { useState } from 'react';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { clockText } from '#shared/time-text.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Select, Slider } from '#ui/kit/controls/fields.tsx';
import { type Outcome, OutcomeLine, useAnswer } from '#ui/kit/controls/form.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { answered, church } from '../core-calls.ts';
import { EDITOR, failureOf } from '../ko-thumbs.ts';
import styles from './editor.module.css';

/** Seconds before the end: a video has no frame at its very end. */
const END_GAP = 0.2;

const projectsWithVideo = async () =>
  (await qxDesktop!.project.list()).filter(({ sourceUrl, durationSeconds }) => sourceUrl && durationSeconds);

async function takeStill(projectId: string, second: number): Promise<OkAnswer<{ id: string }>> {
  const loaded = await qxDesktop!.project.load({ id: projectId });
  const videoPath = loaded.ok && asRecord(asRecord(loaded.project)?.source)?.path;
  return typeof videoPath === 'string'
    ? church().thumbFrame({ projectId, videoPath, second })
    : failed('missing');
}

export function StillDialog({ onStill, onClose }: { onStill: (id: string) => void; onClose: () => void }) {
  const [projects] = useAnswer(projectsWithVideo);
  const [chosenId, choose] = useState('');
  const [share, setShare] = useState(0.5);
  const [isBusy, setBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const project = projects?.find(({ id }) => id === chosenId) ?? projects?.[0];
  const second = share * Math.max(0, (project?.durationSeconds ?? 0) - END_GAP);

  async function take(projectId: string) {
    setBusy(true);
    const answer = await answered(takeStill(projectId, second));
    setBusy(false);
    if (!answer.ok) return setOutcome(failureOf({ reason: 'no-frame' }));
    onStill(answer.id);
    onClose();
  }

  return (
    <Dialog
      title={EDITOR.fromProject}
      wide
      onClose={onClose}
      actions={
        project && (
          <Button kind="main" busy={isBusy} onClick={() => take(project.id)}>
            {EDITOR.takeStill}
          </Button>
        )
      }
    >
      {projects && !project && (
        <PanelState kind="empty" title={EDITOR.noProject} text={EDITOR.noProjectHint} />
      )}
      {projects && project && (
        <div className={styles.form}>
          <Select
            label={EDITOR.project}
            value={project.id}
            choices={projects.map(({ id, name }) => ({ value: id, label: name }))}
            onChange={choose}
          />
          <div className={styles.still}>
            <VideoStill key={project.id} src={project.sourceUrl!} at={second} whole />
          </div>
          <div className={styles.buttons}>
            <Slider label={EDITOR.moment} value={share} min={0} max={1} step={0.0005} onChange={setShare} />
            <span className="figures">{clockText(second)}</span>
          </div>
          <OutcomeLine outcome={outcome} />
        </div>
      )}
    </Dialog>
  );
}
