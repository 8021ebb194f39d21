import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { writtenTranscript } from '#editing/script/transcript-tools.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { decodeText } from '#shared/read-text.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FileField } from '#ui/kit/controls/file-field.tsx';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { Dialog, Toast } from '#ui/kit/popups/popup.tsx';
import { SUBTITLE_FILE } from './ko-prepare.ts';
import { type AttachedSubtitles, readAttachedSubtitles } from './prepare.ts';

/** Subtitles that cover less of the video, in percent, probably belong to another one. */
const SURE_PERCENT = 70;
const MOST_BYTES = 20 * 1024 * 1024;

/** Reads a subtitle file. Older files often don't use Unicode. */
const textOf = async (file: File) =>
  decodeText(new Uint8Array(await file.arrayBuffer()), (bytes, encoding) =>
    new TextDecoder(encoding).decode(bytes),
  );

interface SubtitleInputProps {
  ref: Ref<{ open: () => void }>;
  sourceSeconds: number;
  onTranscript: (transcript: Transcript) => void;
  /** Called when the user begins or ends choosing a file. The screen must stay until then, or the file would be lost. */
  onChoosing: (isChoosing: boolean) => void;
}

/** Lets the user choose or drop a subtitle file, and asks for confirmation when it doesn't seem to fit the video. */
export function SubtitleInput({ ref, sourceSeconds, onTranscript, onChoosing }: SubtitleInputProps) {
  const input = useRef<HTMLInputElement>(null);
  const [fault, setFault] = useState<string | null>(null);
  const [unsure, setUnsure] = useState<AttachedSubtitles | null>(null);
  const [isChoosing, setChoosing] = useState(false);
  const open = () => {
    setFault(null);
    setChoosing(true);
    input.current!.click();
  };
  useImperativeHandle(ref, () => ({ open }));
  // React has no property for this event.
  useEffect(() => {
    const field = input.current!;
    const end = () => setChoosing(false);
    field.addEventListener('cancel', end);
    return () => field.removeEventListener('cancel', end);
  }, []);
  const isBusy = isChoosing || fault !== null || unsure !== null;
  useEffect(() => onChoosing(isBusy), [isBusy, onChoosing]);

  const read = async (file: File) => {
    // The dropped item may be a huge video or a folder.
    const text = file.size <= MOST_BYTES ? await textOf(file).catch(() => null) : null;
    const attached = text === null ? null : readAttachedSubtitles(file.name, text, sourceSeconds);
    if (!attached) return setFault(SUBTITLE_FILE.otherKind);
    if (attached.cues.length === 0) return setFault(attached.summary.text);
    setFault(null);
    if ((attached.summary.matchPercent ?? 100) < SURE_PERCENT) setUnsure(attached);
    else onTranscript(writtenTranscript(attached.cues));
  };
  useFileDrop(([file]) => file && read(file));
  return (
    <>
      <FileField
        ref={input}
        title={SUBTITLE_FILE.pick}
        endings={['.srt', '.vtt', '.txt']}
        onFiles={([file]) => void read(file!).finally(() => setChoosing(false))}
      />
      {fault && (
        <Toast
          text={fault}
          tone="fail"
          action={{ label: SUBTITLE_FILE.other, onClick: open }}
          onClose={() => setFault(null)}
        />
      )}
      {unsure && (
        <Dialog
          title={SUBTITLE_FILE.unsure}
          onClose={() => setUnsure(null)}
          actions={
            <>
              <Button
                kind="quiet"
                onClick={() => {
                  setUnsure(null);
                  open();
                }}
              >
                {SUBTITLE_FILE.other}
              </Button>
              <Button kind="main" onClick={() => onTranscript(writtenTranscript(unsure.cues))}>
                {SUBTITLE_FILE.use}
              </Button>
            </>
          }
        >
          <p>{unsure.summary.text}</p>
        </Dialog>
      )}
    </>
  );
}
