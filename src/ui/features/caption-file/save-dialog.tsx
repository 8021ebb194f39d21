import { useEffect, useState } from 'react';
import type { SubtitleFormat } from '#exports/captions/requests.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { useTimingWait } from '#ui/editor/timing/use-timing-wait.ts';
import { saveOpenClip } from '#ui/features/edit-export/save-files.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import styles from './caption-file.module.css';
import { CAPTION_FILE_TEXTS as TEXTS } from './ko-caption-file.ts';

export function SaveCaptionsDialog({ onClose }: { onClose(): void }) {
  const [format, setFormat] = useState<SubtitleFormat>('srt');
  const [isSaving, setSaving] = useState(false);
  const waitsFor = useTimingWait();
  const [preparing] = useState(() => new AbortController());
  useEffect(() => () => preparing.abort(), [preparing]);
  const save = async () => {
    setSaving(true);
    const write = async (payload: RenderPayload) => {
      const answer = await qxDesktop!.shorts.captions.export({ format, payload });
      if (answer.ok) editor.say(TEXTS.saved(answer.outputPath.split(/[\\/]/).at(-1)!));
    };
    await saveOpenClip(write, { signal: preparing.signal, wordsOnly: true });
    onClose();
  };
  return (
    <Dialog
      title={TEXTS.saveTitle}
      onClose={onClose}
      actions={
        <Button kind="main" data-start busy={isSaving} onClick={() => void save()}>
          {TEXTS.saveNow}
        </Button>
      }
    >
      <div className={styles.choice}>
        <Segmented
          label={TEXTS.format}
          value={format}
          choices={TEXTS.formats}
          disabled={isSaving}
          onChange={setFormat}
        />
        <p role="status">{isSaving ? (waitsFor ?? TEXTS.preparing) : TEXTS.formatNotes[format]}</p>
      </div>
    </Dialog>
  );
}
