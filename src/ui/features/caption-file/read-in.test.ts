import { expect, test } from 'vitest';
import { isSpreadText, splitLongSentences, writtenTranscript } from '#editing/script/transcript-tools.ts';
import type { CaptionRow } from '#shared/render/caption-types.ts';
import { edited, SENTENCES, sampleProject } from '#shared/testing/sample-project.ts';
import { playedLines } from '#ui/editor/lines/played-lines.ts';
import { spreadTextLines } from '#ui/features/prepare/prepare.ts';
import { playedCuesOfSource, readInCommands, replacesTranscript, transcriptCommands } from './read-in.ts';

const project = edited(sampleProject, {
  type: 'trim-segment',
  clipId: 'clip',
  segmentId: 'b',
  sourceStart: 5,
  sourceEnd: 16,
});
const clip = project.clips[0]!;
const rows = playedLines(clip).map(
  ({ caption: { captionId, text }, from, to }) =>
    ({
      captionId,
      text,
      startSeconds: from,
      endSeconds: to,
      fromSeconds: 0,
      toSeconds: to - from,
    }) as CaptionRow,
);
const mapOf = (playbackSpeed: number, sourceStart: number) => ({
  spans: [{ sourceStart, sourceEnd: 16, outputStart: 0, outputEnd: 16 - sourceStart }],
  ids: [],
  durationSeconds: 16,
  playbackSpeed,
});
const shown = { transcript: project.transcript, clip, rows, timeMap: mapOf(1, 0) };
const cue = (start: number, end: number, text: string) => ({ start, end, text });
const saved = rows.map((row) => cue(row.startSeconds, row.endSeconds, row.text));

test('a file that was saved from the clip changes nothing', () => {
  expect(readInCommands(shown, saved)).toEqual({ commands: [], placed: 4 });
});

test('lines take the words and the breaks of the file, go without one, and are added where nobody speaks', () => {
  const cues = [
    cue(0, 1, '오늘은'),
    cue(1.2, 2.5, '산에 왔어요'),
    ...saved.slice(2),
    cue(13, 15, '또 봐요'),
    cue(40, 41, '밖'),
  ];
  const { commands, placed } = readInCommands(shown, cues);
  expect(placed).toBe(cues.length - 1);
  expect(edited(project, ...commands).clips[0]!.segments.flatMap(({ captions }) => captions)).toMatchObject([
    { text: '오늘은 산에 왔어요', cues: [{ text: '오늘은', from: 0, to: 1.2 }, { text: '산에 왔어요' }] },
    { hidden: true },
    ...clip.segments[1]!.captions,
    { text: '또 봐요', hand: { from: 13, to: 15 } },
  ]);
});

test.each([
  ['a long cue', [cue(0, 4.5, '오늘은 산에 왔어요 참 좋네요')]],
  ['one between them', [cue(0, 1.8, '오늘은 산에'), cue(1.8, 3.7, '왔어요 참'), cue(3.7, 4.5, '좋네요')]],
])('%s is shared out among the lines that it stands over', (_, cues) => {
  const { commands } = readInCommands(shown, [...cues, ...saved.slice(2)]);
  expect(edited(project, ...commands).clips[0]!.segments[0]!.captions.map(({ text }) => text)).toEqual([
    '오늘은 산에 왔어요',
    '참 좋네요',
  ]);
});

test("the source's subtitles are moved to where the clip plays them", () => {
  expect(playedCuesOfSource([cue(1, 2, '앞'), cue(3, 8, '안')], mapOf(2, 4))).toEqual([cue(0, 2, '안')]);
});

test("a file's own times hold where the lines before were only spread over the video", () => {
  const spread = writtenTranscript(spreadTextLines(SENTENCES.join('\n'), 20));
  const rough = edited(sampleProject, { type: 'set-transcript', transcript: spread });
  const [roughClip] = rough.clips;
  const before = playedLines(roughClip!).map(({ from }) => ({ startSeconds: from }) as CaptionRow);
  const timeMap = {
    ...mapOf(1, 0),
    spans: [{ sourceStart: 0, sourceEnd: 10, outputStart: 0, outputEnd: 10 }],
  };
  const roughShown = { transcript: spread, clip: roughClip!, rows: before, timeMap };
  const cues = [cue(1, 2, '오늘은 바다에 왔어요'), cue(6, 7.5, '정말 좋네요'), cue(12, 14, '그럼 안녕히')];
  expect(replacesTranscript(roughShown, cues.slice(0, 2))).toBe(true);
  expect(replacesTranscript(shown, saved)).toBe(false);

  const linesOf = (ofSource?: typeof cues) => {
    const commands = transcriptCommands(roughShown, cues.slice(0, 2), ofSource);
    const { transcript, clips } = edited(rough, ...commands);
    const inClip = playedLines(clips[0]!).map(({ caption, from, to }) => cue(from, to, caption.text));
    return [inClip, transcript!.sentences.map(({ text }) => text)];
  };
  expect(linesOf(cues)).toEqual([cues.slice(0, 2), cues.map(({ text }) => text)]);
  // A file for the clip leaves the rest of the video as it was.
  expect(linesOf()).toEqual([cues.slice(0, 2), SENTENCES]);
});

test('a text without times is still known as one after its long lines were divided', () => {
  const long = '오늘은 친구랑 바다에서 만났어요 '.repeat(12) + '그 뒤에 또 둘이 같이 갔어요 '.repeat(12);
  const spread = writtenTranscript(spreadTextLines(`${long}\n다음에 또 올게요\n${long}`, 180));
  const divided = splitLongSentences(spread);
  expect(divided.sentences.length).toBeGreaterThan(20);
  expect(isSpreadText(divided)).toBe(true);
});
