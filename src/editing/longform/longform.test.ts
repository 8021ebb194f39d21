import { expect, test } from 'vitest';
import { buildPayload } from '#shared/project/build-payload.ts';
import { transcriptKeyOf } from '#shared/project/checks/recommendation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  type Clip,
  newId,
  type Project,
  type TextLayer,
  type Transcript,
} from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { hookCommands } from '../proposals/opening-hook.ts';
import { type CutSettings, cleanCutSettings, cutSettingsSummary } from './cut-settings.ts';
import { heldLongformCommands, longformCommands, longformKeepMap } from './long-cut.ts';
import { cleanLongformPlan, type LongformPlan } from './plan.ts';
import { reviewApproveCommands, reviewKeyAction } from './review.ts';
import { type ReviewItem, reviewItems } from './review-items.ts';

/** A sentence begins every ten seconds, a word every second. */
const LINES = [
  '오늘은 음 면접 이야기예요',
  '먼저 짧게 짧게 준비하세요',
  '딴 이야기는 잠깐만 할게요',
  '무려 80퍼센트가 절대 몰라요',
];
const words = LINES.flatMap((line, at) =>
  line.split(' ').map((text, place) => ({
    text,
    index: at * 4 + place,
    start: at * 10 + place + 1,
    end: at * 10 + place + 1.9,
  })),
);
const sentences = LINES.map((text, at) => ({
  text,
  index: at,
  start: at * 10 + 1,
  end: at * 10 + 4.9,
  wordStart: at * 4,
  wordEnd: at * 4 + 3,
}));
const transcript = { ...sampleProject.transcript, words, sentences } as Transcript;
const project: Project = {
  ...sampleProject,
  clips: [],
  transcript,
  source: { ...sampleProject.source!, width: 1920, height: 1080, durationSeconds: 40 },
};
const PLAN = cleanLongformPlan(
  {
    title: ' 면접 ',
    keep: [
      { start: 1.5, end: 15 },
      { start: 31, end: 99 },
    ],
    chapters: [{ title: '숫자', start: 20, end: 40 }],
  },
  40,
)!;

const cut = (plan: LongformPlan | null, settings: Partial<CutSettings> = {}) =>
  edited(
    project,
    ...longformCommands(project, plan, { settings: cleanCutSettings(settings), title: '이름' }, newId),
  );
const heardIn = ({ segments }: Clip) =>
  segments
    .flatMap(({ sourceStart, sourceEnd }) =>
      words.filter(({ start, end }) => start >= sourceStart && end <= sourceEnd),
    )
    .map(({ text }) => text)
    .join(' ');

test('a plan is held to its source, and is none when it keeps nothing', () => {
  const keep = [
    { start: 20.04, end: 30, score: 11 },
    { start: 10, end: 20, score: 0 },
    { start: 30.06, end: 50, score: 0 },
    { start: 60, end: 70 },
    { start: '1', end: 5 },
  ];
  const chapters = [
    { title: ' ', start: 0, end: 5 },
    { title: '끝', start: 5, end: 90, tone: 'loud' },
  ];
  expect(cleanLongformPlan({ keep, chapters }, 40)).toEqual({
    title: '',
    summary: '',
    chapters: [{ title: '끝', start: 5, end: 40 }],
    keep: [
      { start: 10, end: 30, score: 10 },
      { start: 30.06, end: 40, score: 1 },
    ],
  });
  expect(cleanLongformPlan({ keep: [{ start: 1, end: 1.5 }] }, 40)).toBeNull();
});

test('wrong settings take their defaults, and a long summary loses its end', () => {
  expect(cleanCutSettings({ tempo: 'slow', hook: 1, lineChars: 7, points: null })).toEqual(
    cleanCutSettings(null),
  );
  const all = cleanCutSettings({
    tempo: 'fast',
    hook: true,
    lineChars: 22,
    pause: { overSeconds: 0.3, keepSeconds: 9 },
  });
  expect(cutSettingsSummary(all)).toBe(
    '빠르게 · 0.3초 넘게 쉬면 0.3초로 · 군말 빼기 · 센 한마디로 시작 · 글자 제안',
  );
});

test('the cut keeps every word of the plan whole, and is as long as its map said', () => {
  const [clip] = cut(PLAN).clips;
  expect(clip).toMatchObject({ title: '면접', design: { aspect: '16:9' }, plan: { fillers: 1 } });
  expect(heardIn(clip!)).toBe(`오늘은 면접 이야기예요 ${LINES[1]} ${LINES[3]}`);
  expect(longformKeepMap(project, PLAN, cleanCutSettings({}))?.keeps).toEqual(
    clip!.segments.map(({ sourceStart, sourceEnd }) => ({ from: sourceStart, to: sourceEnd })),
  );
  expect(cut(null, { fillers: false, pauseAuto: false }).clips).toMatchObject([
    { title: '이름', segments: [{ sourceStart: 0, sourceEnd: 40 }] },
  ]);
  const source = { ...project.source!, sectionInFile: true as const, section: { from: 0, to: 20 } };
  const outside = { ...PLAN, keep: [{ start: 31, end: 40 }] };
  expect(longformKeepMap({ ...project, source }, outside, cleanCutSettings({}))?.keptSeconds).toBeGreaterThan(
    5,
  );
  expect(cut(null, { hook: true }).clips[0]!.segments[0]).toMatchObject({ coldOpen: true, teaser: true });
});

test('the silence trim is told not to bring back what the cut took out', () => {
  const made = cut(PLAN);
  const clipId = made.clips[0]!.id;
  const trimmed = edited(made, { type: 'set-design', clipId, design: { silenceTrimMode: 'normal' } });
  const edges = [made, trimmed].map((of) =>
    buildPayload(of, clipId)!.candidate!.segments!.map(
      ({ boundaryEditedByUser = false }) => boundaryEditedByUser,
    ),
  );
  expect(edges.map((own) => [...new Set(own)])).toEqual([[false], [true]]);
});

test('a line that is moved to the start is heard once, one that is copied twice', () => {
  const made = cut(null, { pauseAuto: false });
  const times = (['move', 'copy'] as const).map(
    (kind) =>
      heardIn(edited(made, ...hookCommands(made, made.clips[0]!.id, kind, newId)).clips[0]!).split('절대')
        .length - 1,
  );
  expect(times).toEqual([1, 2]);
});

test('a plan that was held makes its cut beside other clips, but not from other words', () => {
  const held = { plan: PLAN, settings: {}, title: '', transcriptKey: transcriptKeyOf(transcript) };
  const titleOf = (of: Project, value: unknown) =>
    (heldLongformCommands(of, value, newId, '이름')?.[0] as { title: string } | undefined)?.title;
  expect([titleOf(project, held), titleOf(project, { ...held, plan: null })]).toEqual(['면접', '이름']);
  expect([titleOf(cut(null), held), titleOf(project, { ...held, transcriptKey: 'other' })]).toEqual([
    '면접',
    undefined,
  ]);
});

test('approved items cut and lay their texts; texts follow later cuts, and fail when layers are full', () => {
  const approve = (of: Project, ...kinds: string[]) => {
    const items = reviewItems(of.clips[0]!, transcript).filter(({ kind }) => kinds.includes(kind));
    const { commands, done, failed } = reviewApproveCommands(items, of, of.clips[0]!.id, newId);
    return { next: edited(of, ...commands), counts: [done.length, failed.length] };
  };
  const starts = ({ clips }: Project) => clips[0]!.design.layers!.map(({ from }) => from);
  const laid = approve(cut(PLAN), 'point', 'chapter').next;
  expect(reviewItems(laid.clips[0]!, transcript).map(({ kind }) => kind)).toEqual(['repeat']);
  const { next } = approve(laid, 'repeat');
  expect(heardIn(next.clips[0]!)).toContain('먼저 짧게 준비하세요');
  expect(starts(next)).toEqual(starts(laid).map((from) => expect.closeTo(from - 1)));

  const fresh = cut(PLAN);
  const layer = laid.clips[0]!.design.layers![0] as TextLayer;
  const fill = Array.from(
    { length: 20 },
    (): EditCommand => ({ type: 'add-layer', clipId: fresh.clips[0]!.id, layer: { ...layer, id: newId() } }),
  );
  expect(approve(edited(fresh, ...fill), 'point', 'chapter', 'repeat').counts).toEqual([1, 2]);
});

test('a chapter that begins with a filler has its title, though the same press cuts the filler out', () => {
  const chapters = [{ title: '면접 이야기', start: 2, end: 15 }];
  const project = cut({ ...PLAN, chapters }, { fillers: false, pauseAuto: false });
  const [clip] = project.clips;
  const filler: ReviewItem = { key: 'um', kind: 'filler', at: 2, text: '음', range: { from: 2, to: 2.9 } };
  const chapter = reviewItems(clip!, transcript).find(({ kind }) => kind === 'chapter')!;
  expect(reviewApproveCommands([filler, chapter], project, clip!.id, newId).done).toEqual([
    'um',
    chapter.key,
  ]);
});

test('where the texts are more than fit, every chapter has its title and the numbers reach to the end', () => {
  const project = cut(null, { pauseAuto: false });
  const items = Array.from({ length: 35 }, (_, at): ReviewItem => {
    const kind = at % 7 === 6 ? 'chapter' : 'point';
    return { key: `${kind}:${at}`, kind, at, text: `${at}` };
  });
  const { done, failed } = reviewApproveCommands(items, project, project.clips[0]!.id, newId);
  expect([done.length, failed.length, done.filter((key) => key.startsWith('chapter')).length]).toEqual([
    20, 15, 5,
  ]);
  const last = Math.max(...done.map((key) => Number(key.split(':')[1])));
  expect(last).toBeGreaterThan(32);
});

test.each([
  [{ code: 'KeyA', key: 'ㅁ' }, 'approve'],
  [{ code: 'KeyA', repeat: true }, null],
  [{ key: 'X' }, 'reject'],
  [{ key: 'ArrowDown', repeat: true }, 'next'],
  [{ code: 'KeyK', ctrlKey: true }, null],
])('the review reads %j as %s', (press, action) => expect(reviewKeyAction(press)).toBe(action));
