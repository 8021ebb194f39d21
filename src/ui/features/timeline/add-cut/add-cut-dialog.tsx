// Lets the user choose a part of the source by its pictures. If there is a transcript, the whole sentence at the chosen
// moment is selected.
import { Play, Square } from 'lucide-react';
import { useState } from 'react';
import { MIN_CUT_SECONDS } from '#editing/cuts/cut-commands.ts';
import { addCutCommands, type CutPlace, freePartAround, sentenceRangeAt } from '#editing/cuts/cut-places.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { clamp } from '#shared/numbers.ts';
import { newId, roundSeconds, type SourceSpan } from '#shared/project/project-types.ts';
import { clockText, durationText, tenthsText } from '#shared/time-text.ts';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Segmented, Slider } from '#ui/kit/controls/fields.tsx';
import { TimeField } from '#ui/kit/controls/time-field.tsx';
import { FILL, VideoStill } from '#ui/kit/films/video-still.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import styles from './add-cut.module.css';
import { closeAddCut } from './add-cut-store.ts';
import { ADD_TEXTS } from './ko-add-cut.ts';

const PICTURES = 8;
const LONGEST_SLID_SECONDS = 60;
const FRAME_SECONDS = 1 / 30;

/** Returns the suggested range for a moment: its sentence, without parts that the clip already contains. */
function rangeAt(moment: SourceSeconds): SourceSpan {
  const { project, clip } = editor.get();
  const length = project.source?.durationSeconds ?? 0;
  const sentence = sentenceRangeAt(moment, project.transcript?.sentences ?? [], length);
  if (!sentence) return { start: Math.max(0, length - MIN_CUT_SECONDS), end: length };
  return freePartAround(clip!, sentence) ?? sentence;
}

function add(range: SourceSpan, where: 'end' | 'at'): void {
  const { clip, playhead: atSeconds, cutId: segmentId } = actions.facts();
  if (!clip) return;
  const place: CutPlace =
    where === 'at' && segmentId ? { kind: 'at', segmentId, atSeconds } : { kind: 'end' };
  const commands = addCutCommands(clip, range, place, newId);
  const added = commands.find((command) => command.type === 'add-segment');
  // At the start of a cut, the new cut is inserted before it.
  const index =
    place.kind === 'at'
      ? clip.segments.findIndex(
          (cut) => cut.id === segmentId && atSeconds - cut.sourceStart < MIN_CUT_SECONDS,
        )
      : -1;
  if (added && index >= 0)
    commands.push({ type: 'move-segment', clipId: clip.id, segmentId: added.segmentId, toIndex: index });
  closeAddCut();
  if (!added || !editor.dispatchAll(commands)) return;
  editor.pick({ kind: 'cut', id: added.segmentId });
  playhead.seek(secondsOf(editor.get().clip!, { sourceSeconds: range.start, segmentId: added.segmentId }));
  editor.say(ADD_TEXTS.added, { undo: true });
  actions.run('fitClip');
}

export function AddCutDialog({ at }: { at: SourceSeconds }) {
  const { segments } = useClip();
  const source = useEditor((state) => state.project.source!);
  const words = useEditor((state) => state.project.transcript?.words);
  const { playbackUrl: src, durationSeconds: length } = source;
  const [range, setRange] = useState(() => rangeAt(at));
  const [where, setWhere] = useState<'end' | 'at'>('end');
  const [isPlaying, setPlaying] = useState(false);
  const { start, end } = range;
  const step = length / PICTURES;
  /** Where the strip of nearby pictures begins. It doesn't move while the user chooses from it. */
  const [part, setPart] = useState(() => Math.min(PICTURES - 1, Math.floor(at / step)));

  const change = (next: SourceSpan) => {
    setPlaying(false);
    setRange({ start: roundSeconds(next.start), end: roundSeconds(next.end) });
  };
  const moveTo = (wanted: SourceSeconds) => {
    const from = clamp(wanted, 0, Math.max(0, length - MIN_CUT_SECONDS));
    change({ start: from, end: Math.min(length, from + end - start) });
    setPart(Math.min(PICTURES - 1, Math.floor(from / step)));
  };
  const endAt = (wanted: SourceSeconds) =>
    change({ start, end: Math.min(length, Math.max(wanted, start + MIN_CUT_SECONDS)) });
  const isUsed = (from: SourceSeconds, to: SourceSeconds) =>
    segments.some(({ sourceStart, sourceEnd }) => sourceStart < to && from < sourceEnd);

  const strip = (
    label: string,
    from: SourceSeconds,
    each: number,
    isChosen: (time: number, place: number) => boolean,
    onPick: (time: number, place: number) => void,
  ) => (
    <fieldset className={styles.strip}>
      <legend>{label}</legend>
      {Array.from({ length: PICTURES }, (_, place) => roundSeconds(from + place * each)).map(
        (time, place) => {
          const text = each < 1 ? tenthsText(time) : clockText(time);
          return (
            <button
              key={time}
              type="button"
              aria-label={ADD_TEXTS.moment(text)}
              aria-pressed={isChosen(time, place)}
              onClick={() => onPick(time, place)}
            >
              <VideoStill src={src} at={time} />
              <span className="figures">{text}</span>
              {isUsed(time, time + FRAME_SECONDS) && <em>{ADD_TEXTS.used}</em>}
            </button>
          );
        },
      )}
    </fieldset>
  );
  const said = words
    ?.filter((word) => word.end > start && word.start < end)
    .map(({ text }) => text)
    .join(' ');
  const near = step / PICTURES;

  return (
    <Dialog
      title={ADD_TEXTS.title}
      onClose={closeAddCut}
      actions={
        <>
          <Button kind="quiet" onClick={closeAddCut}>
            {ADD_TEXTS.cancel}
          </Button>
          <Button kind="main" onClick={() => add(range, where)}>
            {ADD_TEXTS.add}
          </Button>
        </>
      }
    >
      <div className={styles.body}>
        {/* Placed first, because pictures load in this order. */}
        <div className={styles.chosen}>
          <div className={styles.still}>
            <VideoStill src={src} at={start} />
            {isPlaying && (
              // biome-ignore lint/a11y/useMediaCaption: what is said stands under it
              <video
                src={`${mediaSrc(src)}#t=${start},${end}`}
                style={FILL}
                autoPlay
                onPause={() => setPlaying(false)}
                onError={() => setPlaying(false)}
              />
            )}
            <Button
              icon={isPlaying ? <Square size={13} /> : <Play size={13} />}
              aria-label={isPlaying ? ADD_TEXTS.stop : ADD_TEXTS.play}
              title={isPlaying ? ADD_TEXTS.stop : ADD_TEXTS.play}
              onClick={() => setPlaying(!isPlaying)}
            />
            <span>{ADD_TEXTS.start}</span>
          </div>
          <div className={styles.still}>
            <VideoStill src={src} at={Math.max(start, end - 2 * FRAME_SECONDS)} />
            <span>{ADD_TEXTS.end}</span>
          </div>
          <div className={styles.fields}>
            <div className={styles.times}>
              <TimeField label={ADD_TEXTS.start} seconds={start} onSend={moveTo} />~
              <TimeField label={ADD_TEXTS.end} seconds={end} onSend={endAt} />
            </div>
            <FieldRow label={`${ADD_TEXTS.length} ${durationText(end - start)}`}>
              <Slider
                label={ADD_TEXTS.length}
                min={MIN_CUT_SECONDS}
                max={Math.min(LONGEST_SLID_SECONDS, length)}
                step={0.5}
                value={end - start}
                onChange={(seconds) => endAt(start + seconds)}
              />
            </FieldRow>
            <Segmented label={ADD_TEXTS.place} value={where} choices={ADD_TEXTS.places} onChange={setWhere} />
          </div>
        </div>
        <p className={styles.said}>
          {isUsed(start, end) && <em>{ADD_TEXTS.repeat}</em>}
          {said}
        </p>
        {strip(
          ADD_TEXTS.whole,
          0,
          step,
          (_time, place) => place === part,
          (time, place) => {
            change(rangeAt(time));
            setPart(place);
          },
        )}
        {strip(
          ADD_TEXTS.near,
          part * step,
          near,
          (time) => start < time + near - 0.01 && time < end,
          (time) => change(rangeAt(time)),
        )}
        <Slider label={ADD_TEXTS.position} min={0} max={length} step={0.1} value={start} onChange={moveTo} />
      </div>
    </Dialog>
  );
}
