// Goes from a subtitle file to the plan from which the film is rendered, without a window.
import { expect, test } from 'vitest';
import { snapCutPoint } from '#editing/cuts/cut-commands.ts';
import { lengthMeter } from '#editing/cuts/length-meter.ts';
import { pauseBands, planPauseCuts } from '#editing/cuts/pause-batch.ts';
import { dragTrimEdge, trimBounds, trimCommand, trimKey } from '#editing/cuts/trim-drag.ts';
import { candidateCommands } from '#editing/proposals/candidate-cuts.ts';
import { projectFromSource } from '#editing/proposals/new-project.ts';
import { sampleSessionFromText } from '#editing/proposals/text-session.ts';
import { captionEditCommands } from '#editing/script/caption-inline.ts';
import { parseSubtitleFile } from '#editing/script/subtitle-file.ts';
import { transcriptFromLines } from '#editing/script/transcript-tools.ts';
import { createRenderPlanner } from '#render/render-plan.ts';
import { PLAIN_PLAN } from '#render/testing/plain-services.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { cutSpans, joinedLength } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { parentSegmentId } from '#timing/segment-transitions.ts';
import { type HistoryState, pushHistory, redo, startHistory, undo } from '#ui/editor/project/edit-history.ts';

const SUBTITLES = `1
00:00:02,000 --> 00:00:06,000
면접에서 당락이 언제 갈리는지 아세요?

2
00:00:06,400 --> 00:00:09,000
첫 질문에서 갈립니다.

3
00:00:12,000 --> 00:00:16,000
자기소개 한번 해 보세요, 이 질문이요.

4
00:00:16,300 --> 00:00:21,000
여기서 이미 반은 정해져요.

5
00:00:21,500 --> 00:00:27,000
그러니까 딱 한 문장으로 시작하세요.
`;

const clipOf = (project: Project): Clip => project.clips[0]!;
const times = (clip: Clip) => clip.segments.map((cut) => [cut.id, cut.sourceStart, cut.sourceEnd]);

const planner = createRenderPlanner({
  ...PLAIN_PLAN,
  sourceMediaInfo: async () => ({
    durationSeconds: 40,
    width: 1920,
    height: 1080,
    codec: 'h264',
    hasAudio: true,
  }),
});

/** Returns the render plan of the clip, with the times of its cuts and the texts of its captions. */
async function filmOf(project: Project) {
  const plan = await planner(buildPayload(project, 'clip')!);
  const cuts: [string, number, number][] = [];
  for (const { id, startSeconds, endSeconds } of plan.segments) {
    const last = cuts.at(-1);
    if (last?.[0] === parentSegmentId(id)) last[2] = endSeconds;
    else cuts.push([parentSegmentId(id), startSeconds, endSeconds]);
  }
  const lines = plan.segments.flatMap((cut) => cut.captions.map((caption) => caption.text));
  return { plan, cuts, lines };
}

test('a talk becomes a short, is edited, half undone, and the film holds what is left', async () => {
  let ids = 0;
  const newId = () => `n${++ids}`;
  const source = {
    path: '/talk.mp4',
    name: 'talk.mp4',
    sizeBytes: 1,
    mediaInfo: { durationSeconds: 40, width: 1920, height: 1080, codec: 'h264', hasAudio: true },
    playbackUrl: '',
    sourceType: 'local-file' as const,
  };
  const transcript = transcriptFromLines(parseSubtitleFile(SUBTITLES).cues);
  const session = sampleSessionFromText(transcript, 40)!;
  const { words, sentences } = transcript;

  let history: HistoryState = startHistory(projectFromSource(source, '', 'project', ''));
  const clip = () => clipOf(history.present);
  /** Applies commands as one press of a button does, so that they are undone together. */
  const act = (...commands: EditCommand[]) => {
    const key = newId();
    for (const command of commands) history = pushHistory(history, command, key, 0);
  };
  act({ type: 'set-transcript', transcript });
  act(
    ...candidateCommands(session.candidates[0]!, {
      sourceDuration: 40,
      clipId: 'clip',
      firstCutId: 'a',
      newId,
      sentences,
    }),
  );
  expect(times(clip())).toEqual([['a', 1.85, 27.25]]);
  expect(clip().design.title?.line1).toBe('면접에서 당락이 언제 갈리는지 아세요?');

  // These edits stay.
  const at = snapCutPoint(clip().segments[0]!, 16, words, sentences);
  act({ type: 'split-segment', clipId: 'clip', segmentId: 'a', atSourceSeconds: at, newSegmentId: 'b' });
  const cut = clip().segments[1]!;
  for (const pixels of [-20, -60, -130]) {
    const range = dragTrimEdge(
      cut,
      'end',
      pixels,
      { pxPerSecond: 20 },
      trimBounds(clip().segments, cut, 'source', 40),
      [],
    );
    history = pushHistory(history, trimCommand(clip(), cut, range, 'source'), trimKey('clip', 'b'), 0);
  }
  const line = clip().segments[0]!.captions[1]!;
  const typed = { hit: { caption: line }, text: '첫 대답에서 갈립니다.' };
  act(...captionEditCommands(history.present, 'clip', [typed])[0]!.commands);
  const bands = pauseBands(words, cutSpans(clip()), { overSeconds: 1, keepSeconds: 0.4 }, null);
  act(...planPauseCuts('clip', cutSpans(clip()), bands, new Set(), newId, words).commands);
  const half = history.present;

  // These edits are undone later.
  act({ type: 'move-segment', clipId: 'clip', segmentId: 'b', toIndex: 0 });
  act({ type: 'set-segment-speed', clipId: 'clip', segmentId: 'b', speed: 2 });
  act({ type: 'set-design', clipId: 'clip', design: { speed: 1.25 } });
  act({ type: 'set-segment-speed', clipId: 'clip', segmentId: 'a', speed: 1.5 });
  act(
    { type: 'add-segment', clipId: 'clip', segmentId: 'hook', sourceStart: 16.3, sourceEnd: 19, like: 'b' },
    { type: 'set-cold-open', clipId: 'clip', segmentId: 'hook', teaser: true },
  );
  const all = history.present;

  for (const project of [half, all]) {
    const shown = clipOf(project);
    const film = await filmOf(project);
    expect(film.cuts).toEqual(times(shown));
    expect(film.plan.durationSeconds).toBeCloseTo(joinedLength(shown), 3);
    expect(film.plan.durationSeconds / film.plan.playbackSpeed).toBeCloseTo(lengthMeter(shown).total, 2);
    expect(film.lines).toEqual(shown.segments.flatMap((cut) => cut.captions.map((caption) => caption.text)));
    expect(normalizeProject(JSON.parse(JSON.stringify(project)))).toEqual(project);
  }
  const ranges = (project: Project) => times(clipOf(project)).map(([, from, to]) => [from, to]);
  const [hook, start, middle, end] = [
    [16.3, 19],
    [1.85, 9.2],
    [11.8, 16.15],
    [16.15, 20.75],
  ];
  expect(ranges(half)).toEqual([start, middle, end]);
  expect(ranges(all)).toEqual([hook, end, start, middle]);
  expect((await filmOf(all)).lines).toContain('첫 대답에서 갈립니다.');

  for (let step = 0; step < 5; step++) history = undo(history);
  expect(history.present).toBe(half);
  for (let step = 0; step < 5; step++) history = redo(history);
  expect(history.present).toBe(all);
});
