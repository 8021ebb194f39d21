import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import type { CutTransition } from '#shared/project/project-types.ts';
import {
  appendFreezeTransition,
  appendSegmentTransition,
  buildSegmentTransitionFilter,
  freezeTransitionSeconds,
  moveTailFits,
  planSegmentTransitions,
  transitionSoundCues,
} from './segment-transitions.ts';

const size = { width: 270, height: 480 };
const piece = (id: string, transitionIn?: CutTransition, more = {}) => ({
  id,
  startSeconds: 5,
  ...(transitionIn && { transitionIn }),
  ...more,
});

test('a cut enters once, however many pieces it has, and the first one never does', () => {
  const long = { transitionLength: 'long', transitionSound: 'whoosh' } as const;
  const pieces = [
    piece('a', 'zoom', long),
    piece('b-cue-1', 'fade', long),
    piece('b-cue-2', 'fade', long),
    piece('c', 'flip'),
  ];
  expect(planSegmentTransitions(pieces)).toEqual([
    { in: null, out: 'fade', outScale: 1.75 },
    { in: 'fade', out: null, scale: 1.75 },
    { in: null, out: null },
    { in: 'flip', out: null },
  ]);
  expect(transitionSoundCues(pieces, (id) => id === 'whoosh')).toEqual([
    { sound: 'whoosh', at: 5, piece: 1 },
  ]);
});

test('transitions drawn on a piece are longer by the clip’s speed', () => {
  const chain = (step: object, speed = 1) =>
    buildSegmentTransitionFilter({ in: null, out: null, ...step }, { ...size, durationSeconds: 2, speed });
  expect(chain({ in: 'zoom', scale: 0.6 }, 1.25)).toContain("w='iw*(1+0.12*max(0,1-t/0.225))'");
  expect(chain({ in: 'flash', out: 'fade', outScale: 1.75 })).toBe(
    'fade=t=in:st=0:d=0.25:color=white,fade=t=out:st=1.737:d=0.263',
  );
  expect(appendSegmentTransition('[0:v]null[v]', 'hflip')).toBe('[0:v]null[vtr];[vtr]hflip[v]');
  expect(appendSegmentTransition('[0:v]null[v]', '')).toBe('[0:v]null[v]');
});

test('blended transitions take less than half of a short piece', () => {
  const dissolve = { in: 'dissolve', out: null } as const;
  expect(freezeTransitionSeconds(dissolve, { durationSeconds: 0.5 })).toBe(0.225);
  expect(freezeTransitionSeconds(dissolve, { durationSeconds: 9, speed: 1.5 })).toBe(0.6);
  expect(freezeTransitionSeconds({ in: 'fade', out: null }, { durationSeconds: 9 })).toBe(0);
  const graph = appendFreezeTransition('[0:v]null[v]', dissolve, {
    ...size,
    transitionSeconds: 0.4,
    frameRate: 29.97,
    before: 'movie=a.png',
  });
  expect(graph).toBe(
    '[0:v]null[vtr];[vtr]setpts=PTS-STARTPTS,setsar=1,fps=29.97,settb=AVTB,format=yuv444p[trb];' +
      'movie=a.png,scale=270:480:out_range=tv,setsar=1,fps=29.97,settb=AVTB,format=yuv444p[tra];' +
      '[tra][trb]xfade=transition=fade:duration=0.4:offset=-0.000001[v]',
  );
});

test.each(['slide-left', 'slide-up'] as const)('%s begins with whole pictures', (name) => {
  const frame = { width: 270, height: 480 };
  const graph = appendFreezeTransition(
    '[0:v]null[v]',
    { in: name, out: null },
    {
      ...frame,
      transitionSeconds: 0.4,
      frameRate: 30,
      before: 'color=red:s=270x480:r=30:d=0.4',
    },
  );
  const output = ['-frames:v', '1', '-pix_fmt', 'gbrp', '-f', 'rawvideo', '-'];
  const source = ['-f', 'lavfi', '-i', 'color=blue:s=270x480:r=30:d=1'];
  const pixels = execFileSync('ffmpeg', [
    '-v',
    'error',
    ...source,
    '-filter_complex',
    graph,
    '-map',
    '[v]',
    ...output,
  ]);
  const green = pixels.subarray(0, frame.width * frame.height);
  expect(
    green.some((level) => level > 9),
    'drawn from outside the picture',
  ).toBe(false);
});

test('the cut before moves on only where the source holds more of it', () => {
  const tail = { previousEnd: 9.5, sourceDuration: 10, seconds: 0.4 };
  expect(moveTailFits(tail)).toBe(true);
  const not = [{ previousEnd: 9.6 }, { rate: 1.5 }, { angle: {} }, { seconds: 0 }, { sourceDuration: null }];
  expect(not.map((change) => moveTailFits({ ...tail, ...change }))).toEqual(not.map(() => false));
});
