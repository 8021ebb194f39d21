import { expect, test } from 'vitest';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { Layer } from '#shared/project/project-types.ts';
import { edited, SENTENCES, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { layerEdgeDrag } from '#ui/editor/layers/layer-drag.ts';
import {
  candidateLanes,
  fitZoom,
  stackOutsideMarks,
  zoomAround,
} from '#ui/features/timeline/scale/timeline-layout.ts';
import { axisToSource, markerLanes, sourceToAxis, sourceToPlayed, timelineAxis } from './clip-clocks.ts';
import { lengthMeter, trimmedRanges } from './length-meter.ts';
import {
  dragTrimEdge,
  type SnapCandidate,
  snapCandidates,
  trimBounds,
  trimCommand,
  trimHintWord,
} from './trim-drag.ts';

const { words, sentences } = transcriptOf(...SENTENCES);
/** Cuts from 0 to 5 and from 6 to 10 s. The second plays at twice the speed, and the whole clip at 1.5 times. */
const project = edited(
  sampleProject,
  { type: 'trim-segment', clipId: 'clip', segmentId: 'b', sourceStart: 6, sourceEnd: 10 },
  { type: 'set-design', clipId: 'clip', design: { speed: 1.5 } },
  { type: 'set-segment-speed', clipId: 'clip', segmentId: 'b', speed: 2 },
);
const clip = project.clips[0]!;
const [a, b] = [clip.segments[0]!, clip.segments[1]!];
const zoom = { pxPerSecond: 100 };

test('a dragged edge stops where it must and tells why, and catches on what is near', () => {
  const near: SnapCandidate[] = [{ seconds: 6.98, kind: 'word' }];
  const drag = (cut: typeof a, edge: 'start' | 'end', px: number, view: 'source' | 'output' = 'source') => {
    const bounds = trimBounds(clip.segments, cut, view, 20);
    const { sourceStart, sourceEnd, stop, snapped } = dragTrimEdge(cut, edge, px, zoom, bounds, near, {
      sourceSeconds: 20,
    });
    return [edge === 'start' ? sourceStart : sourceEnd, stop, snapped];
  };
  expect(drag(b, 'start', -200)).toEqual([5, 'neighbor', null]);
  expect(drag(a, 'start', -200)).toEqual([0, 'source-start', null]);
  expect(drag(b, 'start', 900)).toEqual([9.5, 'min', null]);
  expect(drag(a, 'end', -900)).toEqual([0.5, 'min', null]);
  expect(drag(b, 'end', 2000)).toEqual([20, 'source-end', null]);
  expect(drag(b, 'start', 95)).toEqual([6.98, null, 'word']);
  expect(drag(b, 'start', 90)).toEqual([6.9, null, null]);
  const over = { sourceStart: 3, sourceEnd: 10 };
  expect(trimCommand(clip, b, over, 'output')).toMatchObject({ repeat: true, ...over });
  // The source range is shown twice already, and its cut now overlaps another one.
  const shownTwice = { ...clip, segments: [...clip.segments, { ...b, id: 'again', repeat: true as const }] };
  expect(trimCommand(shownTwice, b, over, 'output')).toHaveProperty('repeat');
});

test('of times that lie together the more telling one stays', () => {
  const candidates = snapCandidates(sentences, clip.segments, 'b', { words, bookmarks: [5.02] });
  expect(candidates.filter(({ seconds }) => seconds > 4.9 && seconds < 5.6)).toEqual([
    { seconds: 5.02, kind: 'bookmark' },
    { seconds: 5.5, kind: 'word' },
  ]);
  expect(trimHintWord(words, 3, 'end', a)).toBe('…왔어요');
  expect(trimHintWord(words, 7, 'start', b)).toBe('올게요…');
});

test('a layer is as long as it must be and never leaves the clip', () => {
  const layer: Layer = { id: 'one', kind: 'text', text: '', from: 1, to: 3, x: 0, y: 0 };
  const drag = (edge: 'start' | 'end', pointerOutput: number, candidates: number[] = []) =>
    layerEdgeDrag({ layer, edge, pointerOutput, segments: cutSpans(clip), candidates, zoom });
  expect(drag('start', 2.9)).toEqual({ patch: { from: 2.7 }, snapped: null });
  expect(drag('end', 99)).toEqual({ patch: { to: 8 }, snapped: null });
  expect(drag('end', 4, [4.05])).toEqual({ patch: { to: 4.05 }, snapped: 4.05 });
  expect(drag('end', Number.NaN).patch).toBeNull();
});

test('every clock finds the way back', () => {
  const cuts = cutSpans(clip);
  expect([2, 5.4, 5.5, 8, 12].map((time) => sourceToPlayed(time, cuts))).toEqual([2, 5, 5, 6.5, 8]);
  const axis = timelineAxis(clip, 'output');
  const shownAt = (time: number) => axisToSource(axis, time).sourceSeconds;
  expect([0, 2, 4, 99].map(shownAt)).toEqual([0, 3, 7.333, 10]);
  for (const time of [0.5, 4.5, 6, 9.99]) expect(shownAt(sourceToAxis(axis, time))).toBeCloseTo(time, 2);
  const markers = [
    { id: 'm', at: 5.5 },
    { id: 'n', at: 11 },
    { id: 'o', at: 8 },
  ];
  expect(markerLanes(markers, axis).map(({ lane, outside }) => [lane.toFixed(3), outside])).toEqual([
    ['3.333', true],
    ['5.333', true],
    ['4.333', false],
  ]);
});

test('the meter counts what will be rendered', () => {
  const plain = sampleProject.clips[0]!;
  const plan = {
    bodySeconds: 7,
    requestedSeconds: 10,
    spans: [
      { sourceStart: 0, sourceEnd: 5 },
      { sourceStart: 8, sourceEnd: 10 },
    ],
  };
  expect(lengthMeter(plain, plan)).toEqual({ total: 7, level: 'ok', trimmed: 3, longer: 0 });
  expect(trimmedRanges(cutSpans(plain), plan)).toEqual([{ start: 5, end: 8 }]);
  expect(lengthMeter(clip).total).toBe(5.333);
});

test('zoom keeps the moment under the pointer, and what shares a place stays apart', () => {
  expect(zoomAround(zoom, 2, 50, 150)).toEqual({ zoom: { pxPerSecond: 200 }, scrollLeft: 350 });
  expect(zoomAround(zoom, 1, 50, 150)).toEqual({ zoom, scrollLeft: 150 });
  expect(fitZoom([{ start: 10, end: 18 }], 1000, 100)).toEqual({ zoom, scrollPx: 900 });
  expect(fitZoom([], 1000)).toBeNull();
  // An hour fits the window, and the user can zoom back out to it.
  const hour = fitZoom([{ start: 0, end: 3600 }], 900, 0, 0);
  expect(hour).toEqual({ zoom: { pxPerSecond: 0.25 }, scrollPx: 0 });
  expect(zoomAround(zoom, 1e-6, 0, 0, hour?.zoom).zoom).toEqual(hour?.zoom);
  expect(zoomAround(zoom, 1e-6, 0, 0).zoom.pxPerSecond).toBeGreaterThan(1);
  const candidate = (startSeconds: number, endSeconds: number) => {
    return { id: '', title: '', hook: '', reason: '', emphasisKeywords: [], startSeconds, endSeconds };
  };
  const lanes = candidateLanes([candidate(0, 5), candidate(3, 8), candidate(6, 9)], 10);
  expect(lanes.map(({ lane }) => lane)).toEqual([0, 1, 0]);
  const marks = ['a', 'b', 'c', 'd', 'e'].map((id) => ({ id, outside: true, lane: 2 }));
  expect(
    [...stackOutsideMarks(marks).values()].map(({ offset, hidden, more }) => [offset, hidden, more]),
  ).toEqual([
    [0, false, 0],
    [1, false, 0],
    [2, false, 2],
    [2, true, 0],
    [2, true, 0],
  ]);
});
