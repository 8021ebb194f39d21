import { expect, test, vi } from 'vitest';
import { createEditor } from '#ui/editor/editor-store.ts';
import { fixtureProject } from '#ui/editor-fixture.ts';
import { clipReadyShares, preparationPoint } from './media-preparation.ts';
import { createTimelineMedia } from './timeline-media.ts';

const ranges = [
  { startSeconds: 0, endSeconds: 30 },
  { startSeconds: 60, endSeconds: 70 },
];

test.each([
  [75, 'waveform', null, 50],
  [25, 'thumbs', null, 50],
  [0, 'thumbs', ranges, 0],
  [37.5, 'thumbs', ranges, 30],
  [37.5, 'waveform', ranges, 0],
  [75 + 12.5, 'waveform', ranges, 60],
  [75 + 6.25, 'thumbs', ranges, 65],
  [100, 'done', ranges, null],
  [Number.NaN, 'thumbs', null, null],
] as const)('%s percent of %s is a moment of the source', (progress, phase, asked, at) => {
  expect(preparationPoint(progress, phase, asked, 100)?.at ?? null).toBe(at);
});

test('pictures are ready before the sound of the same stretch', () => {
  const cuts = [
    { sourceStart: 60, sourceEnd: 70 },
    { sourceStart: 0, sourceEnd: 30 },
  ];
  const shares = (phase: 'thumbs' | 'waveform', at: number) =>
    clipReadyShares(cuts, 100, { phase, at, missing: ranges });
  expect(shares('thumbs', 15)).toEqual({ video: [{ from: 0.25, to: 0.625 }], sound: [] });
  expect(shares('waveform', 15)).toEqual({
    video: [{ from: 0.25, to: 1 }],
    sound: [{ from: 0.25, to: 0.625 }],
  });
});

test('a long clip is prepared a few minutes at a time, and nothing of a project that was left is shown', async () => {
  const editor = createEditor();
  const project = fixtureProject('');
  const source = { ...project.source!, durationSeconds: 700 };
  const clip = {
    ...project.clips[0]!,
    segments: [{ ...project.clips[0]!.segments[0]!, sourceStart: 0, sourceEnd: 650 }],
  };
  const answers: ((answer: unknown) => void)[] = [];
  const asked: unknown[] = [];
  const media = {
    onState: () => () => {},
    prepareTimeline: (request: { ranges: unknown }) => {
      asked.push(request.ranges);
      return new Promise((done) => answers.push(done));
    },
  };
  const later = (run: () => void) => run();
  const { follow, get } = createTimelineMedia(editor, () => media as never, later);
  const settle = () => vi.waitFor(() => expect(answers.length).toBe(asked.length));
  const made = (to: number, sheet: string) => ({
    ok: true,
    timeline: { durationSeconds: 700, preparedRanges: [{ startSeconds: 0, endSeconds: to }] },
    urls: { sprites: [sheet] },
    waveform: { binSeconds: 0.05, peaks: [] },
  });

  editor.open({ ...project, source, clips: [clip] });
  const end = follow();
  answers[0]!({ ok: false, reason: 'busy' });
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  answers[1]!(made(60, 'first'));
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  expect([get().spriteUrls, asked[2]]).toEqual([['first'], [{ startSeconds: 60, endSeconds: 360 }]]);

  editor.open({ ...project, id: 'other' });
  answers[2]!(made(360, 'late'));
  await vi.waitFor(() => expect(asked).toHaveLength(4));
  expect(get().spriteUrls).toEqual([]);
  await settle();
  end();
});
