import { expect, test } from 'vitest';
import { COMMAND_TYPES } from '../testing/any-command.ts';
import { edited, sampleProject as project, SENTENCES, transcriptOf } from '../testing/sample-project.ts';
import type { EditCommand } from './edit-commands.ts';
import { shownTitle, titleRoomOf } from './looks/shown-title.ts';
import { BUILT_IN_TEMPLATES } from './looks/templates.ts';
import { applyCommand } from './project-reducer.ts';
import type { Clip, Layer, Project, Segment } from './project-types.ts';

const clipOf = (project: Project): Clip => project.clips[0]!;
const ranges = (project: Project) =>
  clipOf(project).segments.map((cut) => [cut.id, cut.sourceStart, cut.sourceEnd]);
const lines = (cut: Segment | undefined) => cut?.captions.map((caption) => caption.text);
const at = { clipId: 'clip', segmentId: 'a' };
const layer = (id: string, from: number, to: number): Layer => ({
  id,
  kind: 'text',
  text: '와',
  from,
  to,
  x: 0,
  y: 0,
});

test('cutting a range out of a cut keeps what is long enough, each part with its own captions', () => {
  const cases: [from: number, to: number, expected: unknown[]][] = [
    [0, 5, [['b', 5, 10]]],
    [0, 4.7, [['b', 5, 10]]],
    [
      0,
      2,
      [
        ['a', 2, 5],
        ['b', 5, 10],
      ],
    ],
    [
      2,
      5,
      [
        ['a', 0, 2],
        ['b', 5, 10],
      ],
    ],
    [
      0.3,
      2,
      [
        ['a', 2, 5],
        ['b', 5, 10],
      ],
    ],
    [
      1,
      2.5,
      [
        ['a', 0, 1],
        ['new', 2.5, 5],
        ['b', 5, 10],
      ],
    ],
  ];
  for (const [fromSourceSeconds, toSourceSeconds, expected] of cases) {
    const command = {
      type: 'delete-word-range',
      ...at,
      fromSourceSeconds,
      toSourceSeconds,
      newSegmentId: 'new',
    } as const;
    expect(ranges(applyCommand(project, command))).toEqual(expected);
  }
  const cut = applyCommand(project, {
    type: 'delete-word-range',
    ...at,
    fromSourceSeconds: 1,
    toSourceSeconds: 3,
    newSegmentId: 'new',
  });
  expect(clipOf(cut).segments.slice(0, 2).map(lines)).toEqual([['오늘은'], ['정말 좋네요']]);
  const outside = {
    type: 'delete-word-range',
    ...at,
    fromSourceSeconds: -1,
    toSourceSeconds: 2,
    newSegmentId: 'new',
  } as const;
  expect(applyCommand(project, outside)).toBe(project);
});

test('the second part of a split is a cut of its own', () => {
  const opened = edited(
    project,
    { type: 'set-cold-open', ...at },
    { type: 'set-segment-transition', ...at, transition: 'fade' },
    { type: 'set-segment-speed', ...at, speed: 1.5 },
  );
  const split = applyCommand(opened, {
    type: 'split-segment',
    ...at,
    atSourceSeconds: 2,
    newSegmentId: 'tail',
  });
  const [head, tail] = clipOf(split).segments;
  expect(head).toMatchObject({ id: 'a', coldOpen: true, transitionIn: 'fade', speed: 1.5 });
  expect(tail).toMatchObject({
    id: 'tail',
    speed: 1.5,
    captions: [{ text: '왔어요' }, { text: '정말 좋네요' }],
  });
  expect(tail).not.toHaveProperty('coldOpen');
  expect(tail).not.toHaveProperty('transitionIn');
  expect(clipOf(split).segments[2]).toBe(clipOf(opened).segments[1]);
});

test('scenes keep their layers and narration when a cold open comes, is swapped and plays at another speed', () => {
  const dressed = edited(
    project,
    {
      type: 'set-design',
      clipId: 'clip',
      design: { speed: 2, narration: { path: '/n.mp3', from: 1, volume: 1 } },
    },
    { type: 'add-layer', clipId: 'clip', layer: layer('scene', 1, 3) },
    { type: 'add-layer', clipId: 'clip', layer: layer('whole', 0, 10) },
  );
  const open = (project: Project, segmentId: string, sourceEnd: number) =>
    edited(
      project,
      { type: 'add-segment', clipId: 'clip', segmentId, sourceStart: 7, sourceEnd, like: 'b' },
      { type: 'set-cold-open', clipId: 'clip', segmentId, teaser: true },
    );
  const once = open(dressed, 'teaser', 9.5);
  const halved = applyCommand(once, {
    type: 'split-segment',
    clipId: 'clip',
    segmentId: 'teaser',
    atSourceSeconds: 8,
    newSegmentId: 'rest',
  });
  // The film leaves out repeated scenes unless they are marked as intended.
  expect(clipOf(halved).segments[1]).toMatchObject({ id: 'rest', repeat: true });
  expect(clipOf(open(halved, 'better', 8)).segments.map((cut) => cut.id)).toEqual(['better', 'a', 'b']);
  expect(clipOf(once).segments.map((cut) => cut.id)).toEqual(['teaser', 'a', 'b']);
  expect(clipOf(once).design).toMatchObject({
    layers: [
      { from: 3.5, to: 5.5 },
      { from: 0, to: 12.5 },
    ],
    narration: { from: 2.25 },
  });
  const swapped = clipOf(open(once, 'better', 8));
  expect(swapped.segments.map((cut) => cut.id)).toEqual(['better', 'a', 'b']);
  expect(swapped.design).toMatchObject({
    layers: [{ from: 2, to: 4 }, { to: 11 }],
    narration: { from: 1.5 },
  });
  // The cut is already first, so no other clip data moves with it.
  const alone = edited(dressed, { type: 'remove-segment', clipId: 'clip', segmentId: 'b' });
  const opened = applyCommand(alone, { type: 'set-cold-open', ...at });
  expect(clipOf(opened).design.layers).toBe(clipOf(alone).design.layers);
});

test('a line that was moved by hand keeps its id, also when its cut gets another line for the same words', () => {
  const own = edited(
    project,
    { type: 'trim-segment', ...at, sourceStart: 0.8, sourceEnd: 5 },
    { type: 'set-caption-times', clipId: 'clip', captionId: 'a-w1', times: { from: 4.6, to: 5 } },
    { type: 'split-segment', ...at, atSourceSeconds: 3, newSegmentId: 'tail' },
  );
  const ids = clipOf(own).segments.map((cut) => cut.captions.map((caption) => caption.captionId));
  expect(ids.slice(0, 2)).toEqual([['a-w1-2'], ['tail-w3', 'a-w1']]);
  const trimmed = edited(own, { type: 'trim-segment', ...at, sourceStart: 0.8, sourceEnd: 2.9 });
  expect(clipOf(trimmed).segments[0]?.captions[0]).toBe(clipOf(own).segments[0]?.captions[0]);
});

test('a corrected word reaches the transcript and every line that was built from it', () => {
  const rewritten = applyCommand(project, {
    type: 'edit-caption-text',
    clipId: 'clip',
    captionId: 'a-w0',
    text: '드디어 바다에 왔어요!',
  });
  const fixed = applyCommand(rewritten, { type: 'set-word-text', index: 1, text: '바닷가에' });
  expect(fixed.transcript?.sentences[0]?.text).toBe('오늘은 바닷가에 왔어요');
  expect(lines(clipOf(fixed).segments[0])?.[0]).toBe('드디어 바닷가에 왔어요!');
  expect(clipOf(fixed).segments[1]).toBe(clipOf(project).segments[1]);
});

test('a correction shortens no line, however long it was heard', () => {
  const long = '바다'.repeat(200);
  const heard = applyCommand(project, { type: 'set-transcript', transcript: transcriptOf(long) });
  const { captionId } = clipOf(heard).segments[0]!.captions[0]!;
  const text = `${long} 끝`;
  const fixed = applyCommand(heard, { type: 'edit-caption-text', clipId: 'clip', captionId, text });
  expect(lines(clipOf(fixed).segments[0])).toEqual([text]);
});

test('another transcript rebuilds the captions and keeps what was written for words that are still there', () => {
  const own = edited(
    project,
    { type: 'edit-caption-text', clipId: 'clip', captionId: 'a-w3', text: '참 좋다' },
    { type: 'set-caption-hidden', clipId: 'clip', captionId: 'b-w5', hidden: true },
  );
  const corrected = transcriptOf('오늘은 강에 왔어요', ...SENTENCES.slice(1));
  const next = applyCommand(own, {
    type: 'set-transcript',
    transcript: corrected,
    entries: [{ from: '올게요', to: '갈게요' }],
  });
  expect(lines(clipOf(next).segments[0])).toEqual(['오늘은 강에 왔어요', '참 좋다']);
  expect(clipOf(next).segments[1]?.captions[0]).toMatchObject({ text: '다음에 또 갈게요', hidden: true });
  const other = applyCommand(own, { type: 'set-transcript', transcript: transcriptOf('전혀 다른 이야기') });
  expect(lines(clipOf(other).segments[0])).toEqual(['전혀 다른 이야기']);
});

test('a clip is called what its title says, until the user names it', () => {
  const type = (title: object, more?: object) =>
    ({ type: 'set-title', clipId: 'clip', title, ...more }) as EditCommand;
  const steps: [EditCommand, name: string][] = [
    [type({ line1: '파도' }, { keepsName: true }), '바다'],
    [type({ line1Color: 'red' }), '바다'],
    [type({ line1: '겨울 바다', line2: ' 보러 가요 ' }), '겨울 바다 보러 가요'],
    [type({ line1: '', line2: '' }), '바다'],
    [type({ line1: '여름' }), '여름'],
    [{ type: 'rename-clip', clipId: 'clip', title: '여름 3일', follows: true }, '여름 3일'],
    [type({ line1: '여름 방학' }), '여름 방학'],
    [{ type: 'rename-clip', clipId: 'clip', title: '내 영상' }, '내 영상'],
    [type({ line1: '가을' }), '내 영상'],
  ];
  let now = project;
  for (const [command, name] of steps) {
    now = applyCommand(now, command);
    expect(clipOf(now).title).toBe(name);
  }
  const source = { ...project.source!, scratch: { template: '', ai: false, scenes: [] } };
  const nameAfter = (name: string) =>
    applyCommand({ ...project, name, source }, type({ line1: '여름' })).name;
  expect(nameAfter('파도가 · 바다'), 'the project of a film that was made of a script').toBe('파도가 · 여름');
  expect(nameAfter('바다가 좋아'), 'the clip is a copy with another name').toBe('바다가 좋아');
  const copied = edited(
    now,
    { type: 'duplicate-clip', clipId: 'clip', newClipId: 'copy', title: '내 영상 2' },
    { type: 'set-title', clipId: 'copy', title: { line1: '겨울' } },
  );
  expect(copied.clips.at(-1)!.title).toBe('내 영상 2');
});

test('fields are patched: null takes one away, and what is not allowed stays out', () => {
  const titled = edited(
    project,
    { type: 'set-segment-speed', ...at, speed: 1.5 },
    {
      type: 'set-title',
      clipId: 'clip',
      title: { line1: '가'.repeat(70), fontFamily: 'Jua', align: 'left' },
    },
    { type: 'set-title', clipId: 'clip', title: { fontFamily: null, offsetX: -12, size: 'huge' as never } },
    { type: 'set-design', clipId: 'clip', design: { speed: 1.25, videoZoom: 9 } },
  );
  expect(clipOf(titled).design.title).toEqual({
    mode: 'fixed',
    line1: '가'.repeat(60),
    align: 'left',
    offsetX: -12,
  });
  expect(clipOf(titled).design).toMatchObject({ speed: 1.25 });
  expect(clipOf(titled).design).not.toHaveProperty('videoZoom');
  expect(clipOf(titled).segments[0]).not.toHaveProperty('speed');
});

test('a command without its fields, or about something that is not there, changes nothing', () => {
  for (const type of COMMAND_TYPES) {
    expect(applyCommand(project, { type } as unknown as EditCommand), type).toBe(project);
    if (type === 'add-clip') continue;
    const elsewhere = {
      type,
      clipId: 'gone',
      segmentId: 'gone',
      captionId: 'gone',
      layerId: 'gone',
      keywordId: 'gone',
    };
    expect(applyCommand(project, elsewhere as unknown as EditCommand), type).toBe(project);
  }
  expect(applyCommand(project, null as never)).toBe(project);
  expect(applyCommand(project, { type: 'constructor' } as never)).toBe(project);
});

test('a split and a cut pause divide what the user wrote for a line; with a word goes the text of all', () => {
  const textsAfter = (text: string, from: number, to: number) => {
    const own = { type: 'edit-caption-text', clipId: 'clip', captionId: 'a-w0', text } as const;
    const cut: EditCommand =
      from === to
        ? { type: 'split-segment', ...at, atSourceSeconds: from, newSegmentId: 'tail' }
        : {
            type: 'delete-word-range',
            ...at,
            fromSourceSeconds: from,
            toSourceSeconds: to,
            newSegmentId: 'tail',
          };
    const [head, tail] = clipOf(edited(project, own, cut)).segments;
    return [lines(head)?.at(-1), lines(tail)?.[0]];
  };
  const own = '오늘 저는 먼 바다에 갔습니다';
  expect(textsAfter(own, 1, 1)).toEqual(['오늘 저는', '먼 바다에 갔습니다']);
  expect(textsAfter(own, 1.5, 2)).toEqual(['오늘 저는 먼', '바다에 갔습니다']);
  expect(textsAfter(own, 1, 2)).toEqual(['오늘은', '왔어요']);
  expect(textsAfter('바다!', 1, 1)).toEqual(['오늘은', '바다에 왔어요']);
});

test('a translation goes with the text that it translated', () => {
  const entries = ['a-w0', 'a-w3'].map((captionId) => ({ captionId, language: 'en', text: 'Sea' }));
  const translated = applyCommand(project, { type: 'set-caption-translations', clipId: 'clip', entries });
  const translationsAfter = (command: EditCommand) =>
    clipOf(applyCommand(translated, command)).segments[0]!.captions.map(
      ({ translation }) => translation?.text,
    );
  const typed = {
    type: 'edit-caption-text',
    clipId: 'clip',
    captionId: 'a-w0',
    text: '산에 왔어요',
  } as const;
  expect(translationsAfter(typed)).toEqual([undefined, 'Sea']);
  expect(translationsAfter({ type: 'set-word-text', index: 1, text: '산에' })).toEqual([undefined, 'Sea']);
});

test('a title finds a place by itself only until the user moves it, from where it is seen', () => {
  const spot = { positionPreset: 'title-middle-caption-bottom', offsetY: 15 } as const;
  const place = { type: 'set-auto-title', clipId: 'new', spot } as const;
  const made = edited(
    project,
    { type: 'add-clip', clipId: 'new', title: '' },
    { type: 'set-title', clipId: 'new', title: { line1: '제목' } },
    place,
  );
  const titleOf = (state: Project) => shownTitle(state.clips.at(-1)!);
  expect(titleOf(made)).toMatchObject(spot);
  const elsewhere = { ...place, spot: { foundIn: 'another frame' } };
  expect(titleOf(edited(made, elsewhere))).toMatchObject(spot);
  const moved = edited(made, { type: 'set-title', clipId: 'new', title: { offsetY: 20 } });
  expect(titleOf(edited(moved, { ...place, spot: {} }))).toMatchObject({ ...spot, offsetY: 20 });
  // A look has a place of its own for the title, where a face may be.
  const look: EditCommand = { type: 'apply-template', clipId: 'new', template: BUILT_IN_TEMPLATES[0]! };
  expect(titleOf(edited(moved, look, place))).toMatchObject(spot);
  // The narrow room beside a head belongs to the place that was found.
  const roomOf = (...commands: EditCommand[]) => titleRoomOf(edited(made, ...commands).clips.at(-1)!);
  const wide = { type: 'set-design', clipId: 'new', design: { aspect: '16:9' } } as const;
  const beside = { ...place, spot: { room: 22 } };
  const move = { type: 'set-title', clipId: 'new', title: { offsetY: 20 } } as const;
  expect([roomOf(beside), roomOf(wide, beside), roomOf(wide, beside, move)]).toEqual([undefined, 22, 45]);
});
