import { beginLine, endLine } from '#church/worship/sheet/lyric-lines.ts';
import { lyricLinesOf } from '#shared/project/captions/lyric-captions.ts';
import type { LyricLine } from '#shared/project/project-types.ts';
import { momentAt, playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { handTiming } from './hand-timing-store.ts';
import { HAND } from './ko-worship.ts';

/** Seconds that play before a line that is timed again. */
const LEAD_SECONDS = 3;

const openClip = () => editor.get().clip!;
const linesNow = () => lyricLinesOf(openClip());
const sourceNow = () => momentAt(openClip(), playhead.get().seconds).sourceSeconds;

export function setLines(lines: readonly LyricLine[], anew = false): void {
  const { id: clipId, lyrics } = openClip();
  editor.dispatch({ type: 'set-caption-lyrics', clipId, lyrics: { ...lyrics, lines }, anew });
}

export const seekSource = (sourceSeconds: number) =>
  playhead.seek(secondsOf(openClip(), { sourceSeconds: Math.max(0, sourceSeconds), segmentId: null }));

export function timeFrom(index: number): void {
  const lines = linesNow();
  const own = lines[index]?.time;
  const before = lines.slice(0, index).findLast(({ time }) => time)?.time;
  seekSource(own ? own.start - LEAD_SECONDS : (before?.start ?? 0));
  // A previous line that ends exactly where this one starts has no end of its own yet.
  handTiming.set({ next: index, isSinging: Boolean(before && (!own || before.end === own.start)) });
  playhead.play();
}

export const stopTiming = () => handTiming.set({ next: null, isSinging: false });

function rest(): void {
  const { next, isSinging } = handTiming.get();
  if (next && isSinging) setLines(endLine(linesNow(), next - 1, sourceNow()));
  handTiming.set({ isSinging: false });
}

function stop(): void {
  stopTiming();
  playhead.pause();
}

function begin(): void {
  const { next, isSinging } = handTiming.get();
  if (next === null) return;
  const lines = linesNow();
  if (next >= lines.length) {
    rest();
    stop();
    editor.say(HAND.done);
    return;
  }
  const timed = beginLine(lines, next, sourceNow(), isSinging);
  if (timed) {
    setLines(timed);
    handTiming.set({ next: next + 1, isSinging: true });
  } else editor.say(HAND.tooEarly);
}

export const HAND_ACTIONS = {
  lyricBegin: begin,
  lyricRest: rest,
  lyricBack: () => timeFrom(Math.max(0, (handTiming.get().next ?? 0) - 1)),
  lyricStop: stop,
};
