// Lets the user choose a part of the source by its pictures. If there is a transcript, the whole sentence at the chosen
// moment is selected.
import { Play, Square } from 'lucide-react';
import { useState } from 'react';
import { MIN_CUT_SECONDS } from '#editing/cuts/cut-commands.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { clamp } from '#shared/numbers.ts';
import { buildCaptions } from '#shared/project/captions/caption-builder.ts';
import { roundSeconds, type SourceSpan } from '#shared/project/project-types.ts';
import { durationText } from '#shared/time-text.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Segmented, Slider } from '#ui/kit/controls/fields.tsx';
import { TimeField } from '#ui/kit/controls/time-field.tsx';
import { brightenHdr } from '#ui/kit/films/hdr-video.ts';
import { FILL, VideoStill } from '#ui/kit/films/video-still.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import styles from './add-cut.module.css';
import { closeAddCut } from './add-cut-store.ts';
import { insertCut, rangeAt } from './insert-cut.ts';
import { ADD_TEXTS } from './ko-add-cut.ts';
import { FRAME_SECONDS, isUsed, PICTURES, PictureStrip } from './picture-strip.tsx';

const LONGEST_SLID_SECONDS = 60;

export function AddCutDialog({ at }: { at: SourceSeconds }) {
  const { segments } = useClip();
  const length = useEditor((state) => state.project.source!.durationSeconds);
  const transcript = useEditor((state) => state.project.transcript);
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
  const said = buildCaptions(transcript, { id: '', sourceStart: start, sourceEnd: end })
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
          <Button kind="main" onClick={() => insertCut(range, where)}>
            {ADD_TEXTS.add}
          </Button>
        </>
      }
    >
      <div className={styles.body}>
        {/* Placed first, because pictures load in this order. */}
        <div className={styles.chosen}>
          <ChosenStills range={range} isPlaying={isPlaying} onPlay={setPlaying} />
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
          {isUsed(segments, start, end) && <em>{ADD_TEXTS.repeat}</em>}
          {said}
        </p>
        <PictureStrip
          label={ADD_TEXTS.whole}
          from={0}
          step={step}
          isChosen={(_time, place) => place === part}
          onPick={(time, place) => {
            change(rangeAt(time));
            setPart(place);
          }}
        />
        <PictureStrip
          label={ADD_TEXTS.near}
          from={part * step}
          step={near}
          isChosen={(time) => start < time + near - 0.01 && time < end}
          onPick={(time) => change(rangeAt(time))}
        />
        <Slider label={ADD_TEXTS.position} min={0} max={length} step={0.1} value={start} onChange={moveTo} />
      </div>
    </Dialog>
  );
}

/** The first and the last picture of the chosen part, which plays in the first one's place. */
function ChosenStills({
  range: { start, end },
  isPlaying,
  onPlay,
}: {
  range: SourceSpan;
  isPlaying: boolean;
  onPlay: (isPlaying: boolean) => void;
}) {
  const src = useEditor((state) => state.project.source!.playbackUrl);
  return (
    <>
      <div className={styles.still}>
        <VideoStill src={src} at={start} />
        {isPlaying && (
          // biome-ignore lint/a11y/useMediaCaption: what is said stands under it
          <video
            src={`${mediaSrc(src)}#t=${start},${end}`}
            style={FILL}
            autoPlay
            onLoadedData={brightenHdr}
            onPause={() => onPlay(false)}
            onError={() => onPlay(false)}
          />
        )}
        <Button
          icon={isPlaying ? <Square size={13} /> : <Play size={13} />}
          aria-label={isPlaying ? ADD_TEXTS.stop : ADD_TEXTS.play}
          title={isPlaying ? ADD_TEXTS.stop : ADD_TEXTS.play}
          onClick={() => onPlay(!isPlaying)}
        />
        <span>{ADD_TEXTS.start}</span>
      </div>
      <div className={styles.still}>
        <VideoStill src={src} at={Math.max(start, end - 2 * FRAME_SECONDS)} />
        <span>{ADD_TEXTS.end}</span>
      </div>
    </>
  );
}
