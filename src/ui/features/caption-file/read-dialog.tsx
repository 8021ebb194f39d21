import { useState } from 'react';
import type { SubtitleCue } from '#editing/script/subtitle-file.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { readAttachedSubtitles } from '#ui/features/prepare/prepare.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import styles from './caption-file.module.css';
import { CAPTION_FILE_TEXTS as TEXTS } from './ko-caption-file.ts';
import {
  playedCuesOfSource,
  readInCommands,
  replacesTranscript,
  type ShownClip,
  transcriptCommands,
} from './read-in.ts';

/** A subtitle file that is this much longer than the clip is assumed to cover the whole source. */
const LONGER_SECONDS = 3;

export interface PickedFile {
  name: string;
  cues: SubtitleCue[];
  isTimed: boolean;
  /** Seconds between the start of the exported video and the start of the clip in it. */
  offset: number;
  length: number;
  shown: ShownClip;
}

const sayFailed = (text: string) => {
  editor.say(text, { tone: 'fail' });
  return null;
};

/** Lets the user pick a subtitle file. Returns null when it has no usable captions, after telling the user why. */
export async function pickCaptionFile(): Promise<PickedFile | null> {
  const { captions, getCaptionRows, stage } = qxDesktop!.shorts;
  try {
    const file = await captions.readFile();
    if (!file.ok) {
      if (file.canceled) return null;
      return sayFailed(file.reason === 'unsupported' ? TEXTS.unsupported : reasonText(file.reason));
    }
    const { project, clip } = editor.get();
    const payload = clip && buildPayload(project, clip.id);
    if (!payload) return null;
    const [listed, { timeMap }] = await Promise.all([getCaptionRows(payload), stage.captions(payload)]);
    const { rows, durationSeconds: length, exportOffsetSeconds } = listed;
    const read = readAttachedSubtitles(file.name, file.text, length);
    if (!read?.cues.length) return sayFailed(TEXTS.emptyFile);
    const isTimed = read.summary.matchPercent !== null;
    // A text with as many lines as the clip has captions was probably saved from here.
    const cues =
      !isTimed && read.cues.length === rows.length
        ? read.cues.map(({ text }, place) => ({
            text,
            start: rows[place]!.startSeconds,
            end: rows[place]!.endSeconds,
          }))
        : read.cues;
    const offset = isTimed ? (exportOffsetSeconds ?? 0) : 0;
    return {
      name: file.name,
      cues,
      isTimed,
      offset,
      length,
      shown: { transcript: project.transcript, clip, rows, timeMap },
    };
  } catch {
    return sayFailed(reasonText('unreadable'));
  }
}

/** Counts the lines that can't be added: a clip holds a limited number, and they must not overlap. */
function refusedLines(commands: readonly EditCommand[]): number {
  const kept = new Set(
    editor.get().clip?.segments.flatMap(({ captions }) => captions.map((line) => line.captionId)),
  );
  return commands.filter((command) => command.type === 'add-caption' && !kept.has(command.captionId)).length;
}

export function ReadCaptionsDialog({ file, onClose }: { file: PickedFile; onClose(): void }) {
  const { name, cues, isTimed, offset, length, shown } = file;
  const [clock, setClock] = useState<'film' | 'source'>(
    cues.at(-1)!.end > offset + length + LONGER_SECONDS ? 'source' : 'film',
  );
  const played =
    clock === 'source'
      ? playedCuesOfSource(cues, shown.timeMap)
      : cues.map(({ start, end, text }) => ({ start: start - offset, end: end - offset, text }));
  const isNewTranscript = isTimed && replacesTranscript(shown, played);
  const apply = () => {
    onClose();
    const { commands, placed } = readInCommands(shown, played);
    if (placed === 0) return void sayFailed(TEXTS.outside);
    if (isNewTranscript) {
      const undo = editor.dispatchAll(
        transcriptCommands(shown, played, clock === 'source' ? cues : undefined),
      );
      if (!undo) return editor.say(TEXTS.same);
      // Times of the film can lie outside the clip. Those of the video can't.
      const outside = clock === 'film' ? played.length - placed : 0;
      return editor.say(outside > 0 ? TEXTS.partly(outside) : TEXTS.applied, { undo });
    }
    const isChanged = editor.dispatchAll(commands);
    const lost = played.length - placed + refusedLines(commands);
    if (!isChanged) return editor.say(lost > 0 ? TEXTS.outside : TEXTS.same);
    editor.say(lost > 0 ? TEXTS.partly(lost) : TEXTS.applied, { undo: true });
  };
  return (
    <Dialog
      title={TEXTS.readTitle}
      onClose={onClose}
      actions={
        <Button kind="main" data-start onClick={apply}>
          {TEXTS.apply}
        </Button>
      }
    >
      <p>{TEXTS.readLead(name, cues.length)}</p>
      <div className={styles.choice}>
        {isTimed && (
          <Segmented label={TEXTS.clock} value={clock} choices={TEXTS.clocks} onChange={setClock} />
        )}
        <p>{isNewTranscript ? TEXTS.ownTimes[clock] : isTimed ? TEXTS.timedNote : TEXTS.untimedNote}</p>
      </div>
    </Dialog>
  );
}
