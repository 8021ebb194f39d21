import { expect, test } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project, SourceSpan } from '#shared/project/project-types.ts';
import { edited, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import {
  aiHookLine,
  coldOpenCommands,
  type HookLine,
  hookLines,
  hookPages,
  openingRemovalCommands,
  teaserSwapCommands,
} from './cold-open.ts';

// The transcript has one word a second.
const transcript = transcriptOf(
  '왜 그럴까요?',
  '그냥 하는 말',
  '이건 왜 그럴까요?',
  '그냥 또 하는 말',
  '비밀은 3가지 있어요',
);
const { words } = transcript;

const projectWith = (hookAt?: SourceSpan): Project =>
  edited(
    { ...sampleProject, clips: [] },
    { type: 'set-transcript', transcript },
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '바다',
      pick: { hookAt },
      segments: [
        { id: 'a', sourceStart: 0, sourceEnd: 5 },
        { id: 'b', sourceStart: 5, sourceEnd: 15 },
      ],
    },
  );

test.each([
  ['grows to its captions', { start: 5.3, end: 7.2 }, [5, 7.5, '이건 왜 그럴까요?']],
  [
    'ends with the last word of six seconds',
    { start: 5, end: 14.5 },
    [5, 10.5, '이건 왜 그럴까요? 그냥 또 하는'],
  ],
  ['lies in two cuts', { start: 3, end: 7 }, null],
  ['opens the clip already', { start: 0, end: 1.5 }, null],
])('a recommended stretch that %s', (_name, hookAt, expected) => {
  const line = aiHookLine(projectWith(hookAt).clips[0]!, words);
  expect(line && [line.sourceStart, line.sourceEnd, line.text]).toEqual(expected);
});

test('a line opens the clip once, and another takes its place', () => {
  let ids = 0;
  const newId = () => `new ${ids++}`;
  const plain = projectWith();
  const [number, question, ...others] = hookLines(plain.clips[0]!, words).sort(
    (one, other) => other.outAt - one.outAt,
  );
  expect([number?.sourceStart, question?.sourceStart, others]).toEqual([12, 5, []]);
  expect(teaserSwapCommands(plain.clips[0]!, question!, newId)).toEqual([]);

  const opened = edited(plain, ...coldOpenCommands(plain.clips[0]!, question!, newId));
  const clip = opened.clips[0]!;
  expect(coldOpenCommands(clip, number!, newId)).toEqual([]);
  expect(hookLines(clip, words).map(({ sourceStart }) => sourceStart)).toEqual([12]);
  const swapped = edited(opened, ...teaserSwapCommands(clip, number!, newId)).clips[0]!;
  expect(swapped.segments.map(({ sourceStart, teaser }) => [sourceStart, teaser])).toEqual([
    [12, true],
    [0, undefined],
    [5, undefined],
  ]);

  const pause: EditCommand = {
    type: 'delete-word-range',
    clipId: 'clip',
    segmentId: clip.segments[0]!.id,
    fromSourceSeconds: 6,
    toSourceSeconds: 6.5,
    newSegmentId: 'rest',
  };
  const halved = edited(opened, pause);
  expect(halved.clips[0]!.segments).toHaveLength(4);
  const removed = edited(halved, ...openingRemovalCommands(halved.clips[0]!)).clips[0]!;
  expect(removed.segments.map(({ id }) => id)).toEqual(['a', 'b']);
});

test('a page holds three lines from different places, and none twice', () => {
  const line = (text: string, at: number): HookLine => ({
    text,
    sourceStart: at,
    sourceEnd: at + 1,
    outAt: at,
    why: 'strong',
    segmentId: 'a',
    score: 3,
  });
  const lines = [
    line('가', 10),
    line('나', 11),
    line('가', 20),
    line('다', 30),
    line('라', 40),
    line('마', 50),
  ];
  expect(hookPages(lines).map((page) => page.map(({ text }) => text).join(''))).toEqual(['가다라', '나마']);
});
