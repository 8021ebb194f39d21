// @vitest-environment jsdom
import type { KeyboardEvent, PointerEvent as ReactPointerEvent } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { timelineAxis } from '#editing/cuts/clip-clocks.ts';
import type { Edge } from '#editing/cuts/trim-drag.ts';
import type { Segment } from '#shared/project/project-types.ts';
import { controlOfKey } from '#ui/editor/controls/keys.ts';
import { followClip, playhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { fixtureProject } from '#ui/editor-fixture.ts';
import { CUT_CONTROLS } from './cut-controls.ts';
import { createCutHandlers, type GestureFacts } from './cut-gestures.ts';

const PX_PER_SECOND = 100;
const scroller = document.createElement('div');
const block = scroller.appendChild(document.createElement('div'));
const body = block.appendChild(document.createElement('button'));
Object.assign(scroller, {
  setPointerCapture: () => {},
  releasePointerCapture: () => {},
  hasPointerCapture: () => false,
  getBoundingClientRect: () => ({ left: 0, right: 1000 }),
});
window.matchMedia ??= () => ({ matches: true }) as MediaQueryList;

const pointer = (type: string, clientX: number, shiftKey = false) =>
  Object.assign(new MouseEvent(type, { clientX, shiftKey, button: 0 }), { pointerId: 1 });
const pressed = (clientX: number) =>
  ({
    button: 0,
    pointerId: 1,
    clientX,
    clientY: 0,
    shiftKey: false,
    currentTarget: body,
    stopPropagation: () => {},
  }) as unknown as ReactPointerEvent<HTMLElement>;
const move = (clientX: number, shiftKey?: boolean) =>
  scroller.dispatchEvent(pointer('pointermove', clientX, shiftKey));
const release = () => scroller.dispatchEvent(new Event('lostpointercapture'));

const facts = { current: null as unknown as GestureFacts };
const handlers = createCutHandlers(facts);
const cutWith = (id: string) => editor.get().clip!.segments.find((cut) => cut.id === id)!;
const ranges = () =>
  editor.get().clip!.segments.map(({ id, sourceStart, sourceEnd }) => [id, sourceStart, sourceEnd]);

/** Without words to snap to, an edge is exactly at the pointer. */
function grab(id: string, edge: Edge): void {
  const { clip } = editor.get();
  const axis = timelineAxis(clip!, 'output');
  facts.current = { axis, pxPerSecond: PX_PER_SECOND, snap: false, scroller, track: block };
  handlers.onEdgePress(pressed(500), cutWith(id), edge);
}

let unfollow = () => {};
beforeEach(() => {
  vi.useFakeTimers();
  editor.open(fixtureProject(''));
  unfollow = followClip(editor, playhead);
});
afterEach(() => {
  unfollow();
  vi.useRealTimers();
});

test('an edge follows the pointer at any speed, shows its picture, and is one step back however long it took', () => {
  editor.dispatch({ type: 'set-design', clipId: 'first', design: { speed: 1.5 } });
  editor.dispatch({ type: 'set-segment-speed', clipId: 'first', segmentId: 'first-2', speed: 2 });
  const before = ranges();
  const { sourceStart, sourceEnd } = cutWith('first-2');
  const steps = editor.get().history.past.length;

  grab('first-2', 'end');
  move(450);
  vi.advanceTimersByTime(5000);
  move(400);
  expect(cutWith('first-2').sourceEnd).toBeCloseTo(sourceEnd - 2, 3);
  const firstCut = (cutWith('first-1').sourceEnd - cutWith('first-1').sourceStart) / 1.5;
  expect(playhead.get().seconds).toBeCloseTo(firstCut + (sourceEnd - 2 - sourceStart) / 2, 1);
  release();
  // The next drag is a separate undo step, however soon it follows.
  grab('first-2', 'start');
  move(550);
  release();
  expect(cutWith('first-2').sourceStart).toBeCloseTo(sourceStart + 1, 3);
  expect([editor.get().history.past.length - steps, playhead.get().dragging]).toEqual([2, false]);
  editor.undo();
  editor.undo();
  expect(ranges()).toEqual(before);
});

test('Escape takes a drag back, a locked cut stays, and a click only goes there', () => {
  const before = ranges();
  editor.dispatch({ type: 'rename-clip', clipId: 'first', title: '파도' });
  editor.undo();
  grab('first-1', 'end');
  move(300);
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  move(100);
  expect(ranges()).toEqual(before);
  editor.redo();
  expect(editor.get().clip!.title).toBe('파도');

  handlers.onPress(pressed(120), cutWith('first-1'));
  release();
  expect([editor.get().picked?.id, playhead.get().seconds, ranges()]).toEqual(['first-1', 1.2, before]);

  editor.lock({ cutsLocked: true });
  grab('first-1', 'end');
  move(300);
  expect(ranges()).toEqual(before);
});

test('a cut that is dragged over the middle of another one changes places with it', () => {
  grab('first-1', 'start');
  release();
  const { spans } = facts.current.axis;
  const middle = ((spans[1]!.axisStart + spans[1]!.axisEnd) / 2) * PX_PER_SECOND;
  handlers.onPress(pressed(0), cutWith('first-1'));
  move(middle - 5);
  move(middle + 5);
  release();
  expect(ranges().map(([id]) => id)).toEqual(['first-2', 'first-1', 'first-3']);

  // The mouse has selected the cut, while the focus is elsewhere.
  const press = new KeyboardEvent('keydown', { key: 'ArrowRight', altKey: true });
  controlOfKey(CUT_CONTROLS, press, false)?.run?.();
  expect(ranges().map(([id]) => id)).toEqual(['first-2', 'first-3', 'first-1']);
});

test('a cut whose edge is taken over another one by key stays marked as shown again', () => {
  const [first, second] = editor.get().clip!.segments as [Segment, Segment];
  editor.dispatch({
    type: 'trim-segment',
    clipId: 'first',
    segmentId: second.id,
    sourceStart: first.sourceEnd,
    sourceEnd: second.sourceEnd,
  });
  const axis = timelineAxis(editor.get().clip!, 'output');
  facts.current = { axis, pxPerSecond: PX_PER_SECOND, snap: false, scroller, track: block };
  const press = {
    key: 'ArrowLeft',
    shiftKey: true,
    preventDefault() {},
    stopPropagation() {},
  } as KeyboardEvent<HTMLElement>;
  for (let presses = 0; presses < 3; presses += 1) handlers.onEdgeKey(press, cutWith(second.id), 'start');
  expect(cutWith(second.id).sourceStart).toBeLessThan(first.sourceEnd);
  expect(cutWith(second.id).repeat).toBe(true);
});
