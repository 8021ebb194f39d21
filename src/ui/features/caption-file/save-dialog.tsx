import { useState } from 'react';
import type { SubtitleFormat } from '#exports/captions/requests.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { saveOpenClip } from '#ui/features/edit-export/save-files.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import styles from './caption-file.module.css';
import { CAPTION_FILE_TEXTS as TEXTS } from './ko-caption-file.ts';

export function SaveCaptionsDialog({ onClose }: { onClose(): void }) {
  const [format, setFormat] = useState<SubtitleFormat>('srt');
  const save = () => {
    onClose();
    void saveOpenClip(async (payload) => {
      const answer = await qxDesktop!.shorts.captions.export({ format, payload });
      if (answer.ok) editor.say(TEXTS.saved(answer.outputPath.split(/[\\/]/).at(-1)!));
    });
  };
  return (
    <Dialog
      title={TEXTS.saveTitle}
      onClose={onClose}
      actions={
        <Button kind="main" data-start onClick={save}>
          {TEXTS.saveNow}
        </Button>
      }
    >
      <div className={styles.choice}>
        <Segmented label={TEXTS.format} value={format} choices={TEXTS.formats} onChange={setFormat} />
        <p>{TEXTS.formatNotes[format]}</p>
      </div>
    </Dialog>
  );
}
