import { expect, it } from 'vitest';
import type { Layout, SourceCrop } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageSpan } from '#subtitles/stage/stage-time-map.ts';
import {
  filmSecond,
  liveStagePlan,
  middleOfFrame,
  type StageDesign,
  sourceOfFrame,
  stageCropRect,
  stageDesignFor,
  stageSceneAt,
  stageTransitionCuts,
  startOfFrame,
  storedRect,
  veilAt,
} from './stage-plan.ts';

const HD = { width: 1920, height: 1080 };
/** A quarter of the size of a video with 1080×1920 pixels. */
const STAGE = { width: 270, height: 480 };
const planOf = (design: StageDesign, layout?: Layout) => liveStagePlan(design, HD, STAGE, { layout });

it('puts the video of each layout where the film has it', () => {
  const dests = (
    ['blur-background', 'original-fit', 'square-title', 'top-gradient', 'bottom-info'] as const
  ).map((layout) => planOf({ layout }).parts[0]!.dest);
  const fitted = { x: 0, y: 164, w: 270, h: 152 };
  expect(dests).toEqual([
    fitted,
    fitted,
    { x: 0, y: 105, w: 270, h: 270 },
    { x: 0, y: 0, w: 270, h: 480 },
    { x: 0, y: 0, w: 270, h: 307 },
  ]);
  expect(planOf({}).base).toMatchObject({ kind: 'blur', source: { x: 656.25, w: 607.5, h: 1080 } });
  expect(planOf({ layout: 'original-fit', canvasBackground: 'ivory' }).base).toEqual({
    kind: 'color',
    color: '#efe9dd',
  });
  expect(liveStagePlan({}, { width: 0, height: 0 }, STAGE).kind).toBe('wait');
});

it('frames by the cut, by the clip, by two frames and by a free place', () => {
  const zoomed: StageDesign = { layout: 'top-gradient', videoZoom: 2, videoAlignX: 0 };
  expect(planOf(zoomed).parts[0]!.source).toEqual({ x: 0, y: 270, w: 304, h: 540 });
  const own = liveStagePlan(zoomed, HD, STAGE, { segmentFrame: { zoom: 1, alignX: 100 } });
  expect(own.parts[0]!.source).toEqual({ x: 1312, y: 0, w: 608, h: 1080 });
  // As reported by ffmpeg's crop filter: the window ends two pixels before the edge.
  const segmentFrame = { zoom: 1.16, alignX: 100 };
  const small = liveStagePlan(zoomed, { width: 640, height: 360 }, STAGE, { segmentFrame });
  expect(small.parts[0]!.source).toEqual({ x: 464, y: 24, w: 174, h: 310 });

  const dualFrame = { split: 0.25, top: {}, bottom: { zoom: 2 } };
  const cells = planOf({ dualFrame }).parts.map(({ dest }) => [dest.y, dest.h]);
  expect(cells).toEqual([
    [0, 120],
    [120, 360],
  ]);
  expect(liveStagePlan({ dualFrame }, HD, STAGE, { focus: 'top' }).parts).toHaveLength(1);

  const placed = planOf({ videoPlace: { x: 0.5, y: 0.1, size: 0.5 } }).parts[0]!;
  expect(placed.dest).toEqual({ x: 68, y: 10, w: 134, h: 76 });
});

it('crops the pixels that the film crops, however the source is turned', () => {
  const sourceCrop: SourceCrop = { x: 0.1, y: 0.05, w: 0.85, h: 0.9 };
  const design: StageDesign = { sourceCrop, rotate: 90, mirror: true };
  expect(stageDesignFor({ sourceCrop }, false)).toEqual({ sourceCrop });
  const shown = stageDesignFor(design, true);
  const rect = stageCropRect(shown.sourceCrop, 1080, 1920);
  expect(storedRect(rect, { width: 1080, height: 1920 }, 90, true)).toEqual(
    stageCropRect(sourceCrop, 1920, 1080),
  );
  const cutMirrored = stageDesignFor({ videoAlignX: 30 }, true);
  expect(cutMirrored.videoAlignX).toBe(70);
});

const span: StageSpan = { sourceStart: 10.01, sourceEnd: 12.01, outputStart: 2.98, outputEnd: 4.98 };

it('stops at the frame that the film shows, and dates its texts by it', () => {
  const time = 10.01 + 0.55;
  expect(sourceOfFrame(span, time)).toBeCloseTo(10.01 + 16.5 / 30, 6);
  expect(startOfFrame(span, time)).toBeCloseTo(10.01 + 16 / 30, 6);
  expect(filmSecond(span, time)).toBeCloseTo((89 + 16) / 30, 3);
  expect(sourceOfFrame(span, 12.01)).toBeLessThan(span.sourceEnd);
  const fast = { ...span, rate: 2 };
  expect(sourceOfFrame(fast, fast.sourceStart)).toBeCloseTo(10.01 + 1 / 30, 6);
  expect(middleOfFrame(7 / 30)).toBeCloseTo(7.5 / 30, 9);
});

it('knows the pieces of a trimmed cut, and lets only its first one come in', () => {
  const payload = {
    layout: 'top-gradient' as const,
    candidate: {
      segments: [
        { id: 'a', sourceStartSeconds: 0, sourceEndSeconds: 2 },
        { id: 'b', sourceStartSeconds: 5, sourceEndSeconds: 9, layout: 'square-title' as const },
      ],
    },
  };
  Object.assign(payload.candidate.segments[1]!, { transitionIn: 'dissolve' });
  const ids = ['a', 'b-cue-1', 'b-cue-2'];
  const map = { spans: [span, span, span], ids, durationSeconds: 6, playbackSpeed: 1 };
  expect(stageTransitionCuts(payload, map).map(({ transitionIn }) => transitionIn)).toEqual([
    undefined,
    'dissolve',
    undefined,
  ]);
  const heights = ids.map((_, index) => stageSceneAt(payload, map, index, HD, STAGE).plan.parts[0]!.dest.h);
  expect(heights).toEqual([480, 270, 270]);
});

it('follows a face in the layout that the film gives the cut, not in one that the clip refuses', () => {
  const planIn = (layout?: Layout) => {
    const face = { cx: 0.3, cy: 0.5, h: 0.4, aspect: 16 / 9 };
    const cut = { id: 'a', sourceStartSeconds: 0, sourceEndSeconds: 2, face, layout };
    const map = { spans: [span], ids: ['a'], durationSeconds: 2, playbackSpeed: 1 };
    const payload: RenderPayload = {
      aspect: '4:3',
      layout: 'square-title',
      faceFollow: 'punch',
      candidate: { segments: [cut] },
    };
    return stageSceneAt(payload, map, 0, HD, STAGE).plan;
  };
  expect(planIn('bottom-info')).toEqual(planIn());
});

it('shows a second camera in one picture, since two frames are places in the source', () => {
  const map = { spans: [span], ids: ['a'], durationSeconds: 2, playbackSpeed: 1 };
  const payload: RenderPayload = { dualFrame: { split: 0.5, top: { alignX: 10 }, bottom: { alignX: 90 } } };
  const pictures = [false, true].map(
    (otherCamera) => stageSceneAt(payload, map, 0, HD, STAGE, otherCamera).plan.parts.length,
  );
  expect(pictures).toEqual([2, 1]);
});

it('covers the picture where the film comes and goes', () => {
  const fades = { in: { seconds: 0.5, color: '#f7f7f5' }, out: { start: 9, duration: 0.5 } };
  expect([0, 0.25, 5, 9.25, 12].map((second) => veilAt(fades, second))).toEqual([1, 0.5, 0, 0.5, 1]);
});
