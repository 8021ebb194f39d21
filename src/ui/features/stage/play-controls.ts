/*
 * Defines the controls that start, stop and move the playhead, with their names, shortcuts and
 * order. The entries are plain data; movement comes from two factories, one for a fixed distance
 * in time and one for jumps between cuts. Both return functions that read the playhead only when
 * they run, so one table serves whichever clip is open.
 */
import type { Segment } from '#shared/project/project-types.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import type { PaletteFacts } from '#ui/editor/controls/palette.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { Control } from '#ui/places/feature.ts';

const FRAME_SECONDS = 1 / 30;
/**
 * Within this distance of a cut the playhead counts as standing on it, so rounding in a seek can't
 * hold it there.
 */
const ON_EDGE_SECONDS = 0.01;

/**
 * Null means that the control can be used; otherwise the text is the reason it is off.
 */
const why = ({ canPlay }: PaletteFacts) => (canPlay ? null : OFF_TEXTS.noPlayback);

const step = (seconds: number) => () => {
  // Paused first, so that playback doesn't run on from the position stepped to.
  playhead.pause();
  playhead.seek(playhead.get().seconds + seconds);
};

/** Moves to the start of the next or previous cut. From inside a cut, "previous" is the start of that cut. */
const toCut = (direction: -1 | 1) => () => {
  const { clip } = editor.get();
  if (!clip) return;
  const { seconds, length } = playhead.get();
  const startOf = ({ id, sourceStart }: Segment) =>
    secondsOf(clip, { sourceSeconds: sourceStart, segmentId: id });
  const starts = clip.segments.map(startOf);
  // With starts at 0, 4 and 9, going back from 6 lands on 4, but from 4.005 on 0, because 4 isn't
  // below 3.995. Going on from 9 finds no start and lands on the end.
  if (direction < 0) playhead.seek(starts.findLast((start) => start < seconds - ON_EDGE_SECONDS) ?? 0);
  else playhead.seek(starts.find((start) => start > seconds + ON_EDGE_SECONDS) ?? length);
};

export const PLAY_CONTROLS: readonly Control[] = [
  {
    id: 'play',
    order: 100,
    name: ({ playing }) => (playing ? '멈추기' : '재생'),
    group: 'play',
    aliases: ['멈추기', '정지', '보기', 'play', 'pause'],
    keys: ['Space'],
    why,
    run: playhead.toggle,
  },
  {
    id: 'skipBack',
    order: 110,
    name: '1초 뒤로',
    group: 'play',
    keys: ['⇧←'],
    repeats: true,
    why,
    run: step(-1),
  },
  {
    id: 'skipOn',
    order: 111,
    name: '1초 앞으로',
    group: 'play',
    keys: ['⇧→'],
    repeats: true,
    why,
    run: step(1),
  },
  { id: 'frameBack', order: 120, name: '한 장 뒤로', keys: ['←'], repeats: true, run: step(-FRAME_SECONDS) },
  { id: 'frameOn', order: 121, name: '한 장 앞으로', keys: ['→'], repeats: true, run: step(FRAME_SECONDS) },
  { id: 'cutBack', order: 130, name: '이전 컷', keys: ['↑'], repeats: true, run: toCut(-1) },
  { id: 'cutOn', order: 131, name: '다음 컷', keys: ['↓'], repeats: true, run: toCut(1) },
  { id: 'toStart', order: 140, name: '처음으로', keys: ['Home'], run: () => playhead.seek(0) },
  { id: 'toEnd', order: 141, name: '끝으로', keys: ['End'], run: () => playhead.seek(playhead.get().length) },
];
