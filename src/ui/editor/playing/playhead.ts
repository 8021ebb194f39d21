// The playback position in the open clip. It changes many times per second, so few components read it. The stage is the
// player: it follows `playing` and `jumps`, and reports its position with `reached`. Everything else uses `seek`,
// `play` and `pause`.

import {
  type AxisSpan,
  axisToSource,
  sourceToAxis,
  type TimelineAxis,
  timelineAxis,
} from '#editing/cuts/clip-clocks.ts';
import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { createStore, type Readable, useStore } from '#ui/kit/state/store.ts';
import type { EditorState } from '../project/editor-store.ts';

export type FilmCard = 'cover' | 'ending';

export interface PlayheadState {
  seconds: PlayedSeconds;
  length: PlayedSeconds;
  playing: boolean;
  /** While the user drags the playhead, the picture may be late and of lower quality. */
  dragging: boolean;
  /** The card that is shown before or after the clip. The clip itself rests meanwhile. */
  card: FilmCard | null;
  /** Increases with every jump. The player then moves to `seconds`. */
  jumps: number;
}

export interface Playhead extends Readable<PlayheadState> {
  play(): void;
  pause(): void;
  toggle(): void;
  seek(seconds: PlayedSeconds, options?: { dragging?: boolean }): void;
  endDrag(): void;
  /** Reports that the clip was played to its end. Only the player calls this. */
  finish(): void;
  /** Sets which cards the film has. Playing shows them until `passCard` is called. */
  setCards(cards: readonly FilmCard[]): void;
  passCard(): void;
  /** Reports the playback position. Only the player calls this. */
  reached(seconds: PlayedSeconds): void;
  /**
   * Called after an edit or when another clip opens, with the clip's length and the new position of the displayed
   * moment.
   */
  settle(length: PlayedSeconds, seconds: PlayedSeconds): void;
}

/** When the playhead is this close to the end, playing starts from the beginning. */
const END_SECONDS = 0.05;

export function createPlayhead(): Playhead {
  const store = createStore<PlayheadState>({
    seconds: 0,
    length: 0,
    playing: false,
    dragging: false,
    card: null,
    jumps: 0,
  });
  let cards: readonly FilmCard[] = [];
  const jump = (seconds: PlayedSeconds, change?: Partial<PlayheadState>) => {
    const { length, jumps, card, playing } = store.get();
    store.set({
      seconds: clamp(seconds, 0, length),
      jumps: jumps + 1,
      card: null,
      playing: playing || card === 'cover',
      ...change,
    });
  };
  const play = () => {
    const { seconds, length, playing, card } = store.get();
    if (playing || card || length === 0) return;
    const isOver = seconds >= length - END_SECONDS;
    const starts = cards.includes('cover') && (isOver || seconds === 0);
    const change: Partial<PlayheadState> = starts ? { card: 'cover' } : { playing: true };
    if (isOver) jump(0, change);
    else store.set(change);
  };
  const pause = () => store.set({ playing: false, card: null });
  return {
    get: store.get,
    subscribe: store.subscribe,
    play,
    pause,
    toggle: () => (store.get().playing || store.get().card ? pause() : play()),
    finish: () => store.set({ playing: false, card: cards.includes('ending') ? 'ending' : null }),
    setCards(now) {
      cards = now;
    },
    passCard() {
      const { card } = store.get();
      if (card) store.set({ card: null, playing: card === 'cover' });
    },
    seek: (seconds, { dragging = false } = {}) => jump(seconds, { dragging }),
    endDrag: () => store.set({ dragging: false }),
    reached: (seconds) => store.set({ seconds: clamp(seconds, 0, store.get().length) }),
    settle(length, seconds) {
      store.set({ length });
      jump(seconds, length === 0 ? { playing: false } : {});
    },
  };
}

// ── The moment that is shown ────────────────────────────────────────────────────────────────────────────

/** A moment of the source in one cut. The cut is needed because a clip may show the same moment twice. */
interface Moment {
  sourceSeconds: SourceSeconds;
  segmentId: string | null;
}

const axes = new WeakMap<Clip, TimelineAxis>();
/** The clip's axis in played seconds. */
export function playedAxis(clip: Clip): TimelineAxis {
  const axis = axes.get(clip) ?? timelineAxis(clip, 'output');
  axes.set(clip, axis);
  return axis;
}

export const momentAt = (clip: Clip, seconds: PlayedSeconds): Moment =>
  axisToSource(playedAxis(clip), seconds);

export const secondsOf = (clip: Clip, { sourceSeconds, segmentId }: Moment): PlayedSeconds =>
  sourceToAxis(playedAxis(clip), sourceSeconds, segmentId);

export const lengthOf = (clip: Clip | null): PlayedSeconds =>
  (clip && playedAxis(clip).spans.at(-1)?.axisEnd) ?? 0;

/**
 * The position of the moment that was shown before an edit. If its whole cut is gone, the playhead stays at the place
 * on the timeline, because the nearest moment of the source may be far away in a clip with moved or repeated cuts.
 */
function secondsAfterEdit(before: Clip, now: Clip, seconds: PlayedSeconds): PlayedSeconds {
  const moment = momentAt(before, seconds);
  const earlier = playedAxis(before).spans;
  const left = playedAxis(now).spans;
  const place = earlier.findIndex(({ segmentId }) => segmentId === moment.segmentId);
  const own = earlier[place];
  if (!own) return secondsOf(now, moment);

  const isOther = ({ segmentId, sourceStart, sourceEnd }: AxisSpan) =>
    earlier.some(
      (cut) =>
        cut !== own &&
        cut.segmentId === segmentId &&
        cut.sourceStart === sourceStart &&
        cut.sourceEnd === sourceEnd,
    );
  const isPart = (cut: AxisSpan) =>
    cut.sourceStart < own.sourceEnd && own.sourceStart < cut.sourceEnd && !isOther(cut);
  if (left.some(isPart)) return secondsOf(now, moment);
  const kept = new Map(left.map(({ segmentId, axisEnd }) => [segmentId, axisEnd]));
  const previous = earlier.slice(0, place).findLast(({ segmentId }) => kept.has(segmentId));
  return previous ? kept.get(previous.segmentId)! : 0;
}

/** Keeps showing the same moment while cuts change. Another clip starts at its beginning. */
export function followClip(editor: Readable<EditorState>, head: Playhead): () => void {
  let shown: Clip | null = null;
  const follow = () => {
    const { clip } = editor.get();
    const before = shown;
    shown = clip;
    if (clip === before) return;
    if (!clip || clip.id !== before?.id) {
      head.pause();
      head.settle(lengthOf(clip), 0);
    } else if (!same(playedAxis(clip), playedAxis(before))) {
      head.settle(lengthOf(clip), secondsAfterEdit(before, clip, head.get().seconds));
    }
  };
  follow();
  return editor.subscribe(follow);
}

export const playhead = createPlayhead();

export function usePlayhead<Part>(select: (state: PlayheadState) => Part): Part {
  return useStore(playhead, select);
}
