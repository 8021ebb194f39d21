import { expect, test, vi } from 'vitest';
import { createEditor } from '#ui/editor/project/editor-store.ts';
import { fixtureProject } from '#ui/editor-fixture.ts';
import { clipReadyShares, picturedRanges, preparationPoint } from './media-preparation.ts';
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

test('what has its pictures lies on the clip where its cuts play', () => {
  const cuts = [
    { sourceStart: 60, sourceEnd: 70 },
    { sourceStart: 0, sourceEnd: 30 },
  ];
  const shares = (phase: 'thumbs' | 'waveform', at: number) =>
    clipReadyShares(cuts, { video: picturedRanges(ranges, { phase, at }), sound: [] }).video;
  expect(shares('thumbs', 15)).toEqual([{ from: 0.25, to: 0.625 }]);
  expect(shares('waveform', 15)).toEqual([{ from: 0.25, to: 1 }]);
});

const range = (startSeconds: number, endSeconds: number) => ({ startSeconds, endSeconds });

/** A source of 700 seconds with a long and a short clip, and a fake core that delivers pictures on command. */
function open() {
  const editor = createEditor();
  const fixture = fixtureProject('');
  const clipOf = (id: string, sourceStart: number, sourceEnd: number) => ({
    ...fixture.clips[0]!,
    id,
    segments: [{ ...fixture.clips[0]!.segments[0]!, sourceStart, sourceEnd }],
  });
  const clips = [clipOf('long', 0, 600), clipOf('short', 670, 680)];
  const project = { ...fixture, source: { ...fixture.source!, durationSeconds: 700 }, clips };
  const asked: { ranges: unknown; answer: (answer: unknown) => void }[] = [];
  const core = { report: (_state: unknown) => {} };
  const media = {
    onState(listener: typeof core.report) {
      core.report = listener;
      return () => {};
    },
    prepareTimeline: ({ ranges }: { ranges: unknown }) =>
      new Promise((answer) => asked.push({ ranges, answer })),
    waveform: async ({ ranges }: { ranges: object[] }) => ({
      ok: true,
      parts: ranges.map((each) => ({ ...each, peaks: [0.5] })),
    }),
  };
  const timers: (() => void)[] = [];
  const timeline = createTimelineMedia(
    editor,
    () => media as never,
    (run) => timers.push(run),
  );
  const waitOut = () => {
    for (const run of timers.splice(0)) run();
  };
  return { editor, project, asked, core, timeline, waitOut };
}

const made = (prepared: object, sheet: string) => ({
  ok: true,
  timeline: { durationSeconds: 700, preparedRanges: [prepared] },
  urls: { sprites: [sheet] },
  waveform: { binSeconds: 0.05, peaks: [1] },
});

test('a long clip is prepared a little at a time, its sound first, and nothing of a project that was left is shown', async () => {
  const { editor, project, asked, timeline, waitOut } = open();
  editor.open(project);
  timeline.follow();
  asked[0]!.answer({ ok: false, reason: 'busy' });
  await vi.waitFor(() => {
    waitOut();
    expect([asked.length, timeline.get().preparation?.sound]).toEqual([2, [range(0, 630)]]);
  });
  expect(timeline.get().waveform?.peaks.slice(0, 2)).toEqual([0.5, -1]);
  asked[1]!.answer(made(range(0, 60), 'first'));
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  expect([timeline.get().spriteUrls, asked[2]!.ranges]).toEqual([['first'], [range(60, 180)]]);

  editor.open({ ...project, id: 'other' });
  asked[2]!.answer(made(range(0, 180), 'late'));
  await vi.waitFor(() => expect(asked).toHaveLength(4));
  expect(timeline.get().spriteUrls).toEqual([]);
});

test('what is made ahead serves the editor, whose progress is that of the open clip', async () => {
  const { editor, project, asked, core, timeline } = open();
  const pictured = () => {
    const { preparation } = timeline.get();
    return preparation && clipReadyShares(editor.get().clip!.segments, preparation).video;
  };
  editor.open({ ...project, clips: [] });
  const endAhead = timeline.prepareAhead([[range(670, 680)], [range(0, 10)]]);
  expect(asked[0]!.ranges).toEqual([range(660, 690)]);
  endAhead();
  editor.close();
  editor.open(project, 'short');
  timeline.follow();
  core.report({ projectId: project.id, phase: 'thumbs', progress: 25 });
  expect(pictured()).toEqual([{ from: 0, to: 0.5 }]);
  editor.openClip('long');
  expect(pictured()).toEqual([]);

  asked[0]!.answer(made(range(660, 690), 'ahead'));
  await vi.waitFor(() => expect(asked[1]?.ranges).toEqual([range(0, 30)]));
  editor.openClip('short');
  expect([pictured(), timeline.get().spriteUrls]).toEqual([null, ['ahead']]);
});
