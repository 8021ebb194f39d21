import { useVirtualizer } from '@tanstack/react-virtual';
import { useRef, useState } from 'react';
import type { CaptionRow } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { clockText } from '#shared/time-text.ts';
import { useControl } from '#ui/editor/controls/workspace-actions.ts';
import { useClipAnswer } from '#ui/editor/films/use-clip-answer.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import styles from './caption-file.module.css';
import { CAPTION_FILE_TEXTS as TEXTS } from './ko-caption-file.ts';
import { type PickedFile, pickCaptionFile, ReadCaptionsDialog } from './read-dialog.tsx';
import { WriteCaption } from './write-caption.tsx';

const ROW_PX = 28;

const askRows = (payload: RenderPayload) => qxDesktop!.shorts.getCaptionRows(payload);

/** The captions as they appear in the exported video, with its times. */
export function CaptionList() {
  const { value, state } = useClipAnswer(askRows);
  const [file, setFile] = useState<PickedFile | null>(null);
  const [isPicking, setPicking] = useState(false);
  const save = useControl('captionFile');
  const rows = value?.rows ?? [];
  const offset = value?.exportOffsetSeconds ?? null;
  const whyEmpty = { asking: TEXTS.reading, failed: TEXTS.unread, ready: TEXTS.none }[state];

  const copy = () => {
    const lines = rows.map(({ startSeconds, text }) => `${clockText(startSeconds + (offset ?? 0))} ${text}`);
    navigator.clipboard.writeText(lines.join('\n')).then(
      () => editor.say(TEXTS.copied(rows.length)),
      () => editor.say(TEXTS.notCopied, { tone: 'fail' }),
    );
  };
  const read = async () => {
    setPicking(true);
    setFile(await pickCaptionFile());
    setPicking(false);
  };

  return (
    <PanelSection title={TEXTS.list} aside={rows.length > 0 && TEXTS.count(rows.length)}>
      {rows.length > 0 ? (
        <Rows rows={rows} offset={offset ?? 0} />
      ) : (
        <p className={styles.empty}>{whyEmpty}</p>
      )}
      {rows.length > 0 && <WriteCaption />}
      <div className={styles.buttons}>
        <Button off={rows.length === 0 ? whyEmpty : offset === null && TEXTS.noOffset} onClick={copy}>
          {TEXTS.copy}
        </Button>
        <Button off={save.why} onClick={save.run}>
          {TEXTS.save}
        </Button>
        <Button busy={isPicking} onClick={() => void read()}>
          {TEXTS.read}
        </Button>
      </div>
      {file && <ReadCaptionsDialog file={file} onClose={() => setFile(null)} />}
    </PanelSection>
  );
}

function Rows({ rows, offset }: { rows: readonly CaptionRow[]; offset: number }) {
  const view = useRef<HTMLDivElement>(null);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => view.current,
    estimateSize: () => ROW_PX,
  });
  return (
    <div ref={view} className={styles.rows}>
      <ol style={{ height: list.getTotalSize() }} aria-label={TEXTS.list}>
        {list.getVirtualItems().map(({ index, start }) => (
          <li key={index} style={{ top: start, height: ROW_PX }} title={rows[index]!.text}>
            <time className="figures">{clockText(rows[index]!.startSeconds + offset)}</time>
            <span>{rows[index]!.text}</span>
          </li>
        ))}
      </ol>
    </div>
  );
}
