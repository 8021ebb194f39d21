/*
 * Runs typed Korean requests through `answerTypedRequest` against the real editor store, and
 * checks the clip's design and cuts, the undo history and the turn shown to the user. The first
 * tests use the built-in rules alone; later ones pass a fake server for clauses that the rules
 * can't read. The editor, `sayTurns`, the registered features and `whileDrawing` are shared by all
 * tests, so each test opens its own project before it asks for anything.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { sayAdjustChip } from '#editing/say/say-adjust.ts';
import { playedLength } from '#shared/project/cuts/cut-times.ts';
import type { Design, Project } from '#shared/project/project-types.ts';
import { isSayRequest, type SayRequest, type SayStep } from '#shared/say-types.ts';
import { edited, sampleProject, transcriptOf, wordsMeasured } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { feature as caption } from '#ui/features/caption/caption.feature.ts';
import { feature as elements } from '#ui/features/elements/elements.feature.ts';
import { feature as frame } from '#ui/features/frame/frame.feature.ts';
import { feature as script } from '#ui/features/script/script.feature.ts';
import { feature as stage } from '#ui/features/stage/stage.feature.ts';
import { feature as stickers } from '#ui/features/stickers/stickers.feature.ts';
import { feature as timeline } from '#ui/features/timeline/timeline.feature.ts';
import { feature as workspace } from '#ui/features/workspace/workspace.feature.ts';
import type { Feature } from '#ui/places/feature.ts';
import { registerFeatures } from '#ui/places/register.ts';
import { fixtureProject } from '../../editor-fixture.ts';
import { feature } from './say.feature.ts';
import { sayTurns } from './say-turns.ts';
import { answerTypedRequest, latestStep, runPlannedCard } from './typed-requests.ts';

/** What happens while a picture is drawn. */
let whileDrawing = () => {};
/**
 * Stands in for the feature that draws pictures. Its runner calls `whileDrawing` before it returns
 * the layer, which lets a test change the editor in the middle of a request.
 */
const drawing: Feature = {
  intents: [
    {
      id: 'image-add',
      order: 1,
      tabs: [],
      async load() {
        return async () => {
          whileDrawing();
          const layer = {
            id: 'cat',
            kind: 'image',
            path: '/cat.png',
            from: 1,
            to: 2,
            x: 0,
            y: 0,
            w: 0.5,
          } as const;
          // The runner only returns commands. Applying them to the right project is left to the
          // code under test.
          return { commands: [{ type: 'add-layer', clipId: 'clip', layer }], line: '' };
        };
      },
    },
  ],
};

// Tabs are looked up among the registered features, so a suggestion such as `tab:caption` depends
// on its feature being in this list.
registerFeatures([drawing, feature, caption, elements, frame, script, stage, stickers, timeline, workspace]);

/** A clip of ten seconds. */
function open(design: Design = {}) {
  // `design` is spread last, so a row with its own `title` replaces this one entirely instead of
  // being merged with it.
  const title = { mode: 'fixed', line1: '바다에서', line2: '보낸 하루' } as const;
  // The design is set before the project is opened, so it isn't an undo step and `steps()` starts
  // at 0.
  editor.open(edited(sampleProject, { type: 'set-design', clipId: 'clip', design: { title, ...design } }));
  sayTurns.set({ turns: [] });
}
const clip = () => editor.get().clip!;
const turn = () => sayTurns.get().turns.at(-1)!;
const steps = () => editor.get().history.past.length;
/**
 * The chip depends on the newest edit as well as on the turns, so it has to be computed anew after
 * each undo or dispatch.
 */
const chip = () => sayAdjustChip(sayTurns.get().turns, clip().id, latestStep());
const bgm = { id: 'calm', volume: 0.2, fade: true, ducking: true };

// Each row gives the request, the design before it and the part of the design expected after it.
// `$&일` must end up in the title literally: as a replacement string of `String.replace`, `$&`
// would insert the matched 하루 again. A mirrored clip at 90 degrees that is turned right ends with
// no rotation rather than at 180.
test.each<[string, Design, object]>([
  ['더 빠르게 해줘', { speed: 1.5 }, { speed: 2 }],
  ['자막이 작아요. 자막도 키워줘', {}, { captionScale: 1.1 }],
  ['제목 크게 하고 자막은 제일 작게', {}, { title: { size: 'large' }, captionScale: 0.75 }],
  ['제목 작게', { title: { mode: 'fixed', line1: '바다', fit: true } }, { title: { fit: false } }],
  [
    '제목을 "바다에서 보낸 여름 하루"로 바꿔줘',
    { title: { mode: 'none' } },
    { title: { mode: 'fixed', line1: '바다에서 보낸', line2: '여름 하루' } },
  ],
  ['제목에서 하루를 $&일로 바꿔줘', {}, { title: { line1: '바다에서', line2: '보낸 $&일' } }],
  ['자막 올려줘', { captionOffsetY: 0 }, { captionOffsetY: -20 }],
  ['자막 맨 위로', {}, { title: { positionPreset: 'title-bottom-caption-top' } }],
  [
    '오른쪽으로 돌려줘',
    { rotate: 90, mirror: true },
    expect.not.objectContaining({ rotate: expect.anything() }),
  ],
  [
    '음악 절반으로 줄이고 목소리 키우고 잡음 없애줘',
    { bgm },
    { bgm: { volume: 0.1 }, sourceVolume: 1.4, voiceEnhance: 'clean' },
  ],
  ['제목 지우고 음소거', {}, { title: { mode: 'none', line1: '바다에서' }, sourceVolume: 0 }],
  [
    '제목 다시 보이게',
    { title: { mode: 'none', line1: '바다' } },
    { title: { mode: 'fixed', line1: '바다' } },
  ],
  ['음악 볼륨 30%로', { bgm }, { bgm: { volume: 0.3 } }],
  ['효과음 두 배로', { sfx: [{ sound: 'pop', at: 1 }] }, { sfx: [{ volume: 2 }] }],
])('「%s」 is one undo step', async (text, before, after) => {
  open(before);
  await answerTypedRequest(text);
  // The wrapper object lets a row use `expect.not.objectContaining` as the value of a property.
  // Properties that a row doesn't name are ignored.
  expect({ design: clip().design }).toMatchObject({ design: after });
  // A request with three clauses still has to leave a single entry in the history, so that one
  // undo takes all of it back.
  expect([turn().state, turn().misses, steps()]).toEqual(['done', [], 1]);
});

// Hiding overwrites `captionStyle` with `none`, the same field that held the look, so showing the
// captions again has to recover `large-bottom` from somewhere else.
test('captions that were hidden come back in their look', async () => {
  open({ captionStyle: 'large-bottom' });
  await answerTypedRequest('자막 꺼줘');
  expect(clip().design.captionStyle).toBe('none');
  await answerTypedRequest('자막 다시 켜줘');
  expect(clip().design.captionStyle).toBe('large-bottom');
});

// A slash marks the break between the two title lines, and `null` means that the title stays as it
// was. 영상편집 이야기 matches in spite of its different spacing and the line break, and the particle 를
// is kept: 요리를. 집 occurs only inside 편집, which isn't a match.
test.each([
  ['제목에서 영상 편집을 사진 촬영으로 바꿔줘', '오늘은 사진 촬영/이야기를 해 보겠습니다'],
  ['제목 영상편집 이야기를 요리로 바꿔줘', '오늘은 요리를/해 보겠습니다'],
  ['제목에서 이야기를 비법으로 고쳐줘', '오늘은 영상 편집/비법을 해 보겠습니다'],
  ['제목에서 이야기 빼줘', '오늘은 영상 편집/해 보겠습니다'],
  ['제목에 있는 오늘은 지워줘', '영상 편집/이야기를 해 보겠습니다'],
  ['제목에서 음 빼줘', null],
  ['제목에서 집을 산으로 바꿔줘', null],
  ['제목 마을을 지키는 법으로 바꿔줘', null],
])('「%s」 changes those words alone', async (text, after) => {
  const [line1, line2] = ['오늘은 영상 편집', '이야기를 해 보겠습니다'];
  open({ title: { mode: 'fixed', line1, line2 } });
  await answerTypedRequest(text);
  const { title } = clip().design;
  expect(`${title!.line1}/${title!.line2}`).toBe(after ?? `${line1}/${line2}`);
});

// The clip has 10 seconds. At double speed it plays for 5, so cutting 3 leaves 2. When the same
// request also sets the speed, a cut counts seconds as they played before: 4 of 10 go, and the
// other 6 play in 3. A length to keep counts in the result instead, so 4 seconds remain 4.
test.each<[string, Design, number]>([
  ['앞 9.5초 잘라줘', {}, 0.5],
  ['앞 3초 잘라줘', { speed: 2 }, 2],
  ['2배속으로 하고 앞 4초 잘라줘', {}, 3],
  ['2배속으로 하고 앞 4초만 남겨줘', {}, 4],
  ['1초부터 2초까지 지우고 3초부터 4초까지 지우고 앞 1초 잘라줘', { speed: 2 }, 2],
  ['4초부터 6초까지만 남겨줘', {}, 2],
])('「%s」 counts played seconds', async (text, design, seconds) => {
  open(design);
  await answerTypedRequest(text);
  expect(playedLength(clip())).toBeCloseTo(seconds);
});

// Limits show best next to the rows that succeed: cutting 4.8 seconds from both ends would leave
// 0.4 of 10 and is refused, while the test above may leave 0.5. 음악 30%로 줄여줘 is refused because the
// music is at 20%, so 30% wouldn't be a reduction.
test.each<[string, Design, string, string[]]>([
  ['자막 빼지 마', {}, '아무것도 바꾸지 않았어요', []],
  ['앞뒤 4.8초씩 잘라줘', {}, '그만큼 자르면 남는 게 없어요', []],
  ['8초부터 20초까지 지워줘', {}, '이 클립은 10초까지예요', []],
  ['음악 50%로', { bgm }, '배경음 소리는 2%에서 35% 사이예요', []],
  ['음악 30%로 줄여줘', { bgm }, '배경음 소리는 지금 20%예요', []],
  ['앞 30초만 남겨줘', {}, '이미 그보다 길지 않아요', []],
  ['자막 크게', { captionStyle: 'none' }, '자막이 꺼져 있어요. 먼저 켜 주세요', ['tab:caption']],
  ['자막 올려줘', {}, '자막을 그쪽으로 더 옮길 수 없어요', ['tab:caption']],
  ['자막 폰트 바꿔줘', {}, '이건 직접 골라 주세요', ['tab:caption']],
  ['원본 음악 빼줘', { bgm }, '영상 속 음악만 따로 바꿀 수는 없어요', []],
  ['첫부분 인사말 빼줘', {}, '이걸 찾으셨나요?', ['control:splitCut', 'control:trimBefore']],
  ['취소', {}, '되돌리기는 아래 단추로 해 주세요', ['control:undo']],
  ['아까 지운 거 살려줘', {}, '되돌리기는 아래 단추로 해 주세요', ['control:undo']],
  ['다시 처음부터 할래', {}, '이걸 찾으셨나요?', ['control:history']],
  ['컷 넘어갈 때 스르륵', {}, '이걸 찾으셨나요?', ['control:transition']],
  ['장면 바뀔 때 부드럽게', {}, '이걸 찾으셨나요?', ['control:transition']],
  ['두 번째 장면 삭제해줘', {}, '이걸 찾으셨나요?', ['control:removePick', 'control:splitCut']],
  ['마지막 컷을 맨 앞으로 보내줘', {}, '이걸 찾으셨나요?', ['control:moveCutBack', 'control:moveCutOn']],
  ['끝부분이 늘어져', {}, '이걸 찾으셨나요?', ['control:splitCut', 'control:trimAfter']],
  ['영상이 너무 길어요', {}, '이걸 찾으셨나요?', ['control:trimBefore', 'control:trimAfter']],
  ['인스타 릴스용으로', {}, '이걸 찾으셨나요?', ['tab:layout', 'control:stageGuides']],
  ['배경 흐리게 말고 까맣게', {}, '이걸 찾으셨나요?', ['tab:layout']],
  ['쇼츠 하나 더 만들어줘', {}, '이걸 찾으셨나요?', ['control:clips']],
])('「%s」 changes nothing, and says why', async (text, design, why, go) => {
  open(design);
  await answerTypedRequest(text);
  expect([turn().state, steps()]).toEqual(['unknown', 0]);
  // `toMatchObject` compares the lengths of arrays, so there must be exactly one miss with exactly
  // these suggestions in this order. Labels aren't compared.
  expect(turn().misses).toMatchObject([{ why, go: go.map((id) => ({ id })) }]);
});

// 그림자 has no tool of its own here and stays with the captions of the first clause, while 말풍선 leads
// away from them to the layers.
test.each([
  ['자막 크게 하고 화면 확대해줘', 'tab:layout'],
  ['자막 크게 하고 마지막 컷을 앞으로 옮겨줘', 'control:moveCutBack'],
  ['자막 크게 하고 그림자 넣어줘', 'tab:caption'],
  ['자막 크게 하고 말풍선 넣어줘', 'tab:layer'],
])('the second wish of 「%s」 leads to its own tool', async (text, id) => {
  open();
  await answerTypedRequest(text);
  expect([turn().lines, turn().misses[0]?.go[0]?.id]).toEqual([['자막을 키웠어요'], id]);
});

// Both texts occur in the transcript. The quoted one also contains 소리 and 음악, which would lead to
// the audio tab if quotes from the clip's speech weren't set aside first.
test.each(['바다를 산으로 고쳐줘', '"소리가 좋네요"를 "음악이 좋네요"로 바꿔줘'])(
  '「%s」 leads to the script that says it',
  async (text) => {
    const transcript = transcriptOf('오늘은 바다에 왔어요', '소리가 좋네요');
    editor.open(edited(sampleProject, { type: 'set-transcript', transcript }));
    await answerTypedRequest(text);
    expect(turn().misses).toMatchObject([{ go: [{ id: 'tab:script' }] }]);
  },
);

test('locked cuts and an intent that nobody brought are missed, and the rest is done', async () => {
  editor.open(
    edited(sampleProject, { type: 'set-transcript', transcript: transcriptOf('오늘은 음 바다에 왔어요') }),
  );
  // Kept to compare by identity below: `toBe` fails even if the cuts were replaced by an equal
  // array.
  const { segments } = clip();
  editor.lock({ cutsLocked: true });
  await answerTypedRequest('앞 3초 자르고 군말 빼고 음악 넣고 자막 크게');
  expect(clip().segments).toBe(segments);
  expect(turn().lines).toEqual(['자막을 키웠어요']);
  // Misses keep the order of the request and quote their own clause, since none of them is the
  // whole request.
  expect(turn().misses.map(({ line }) => line)).toEqual(['“앞 3초 자르고”', '“군말 빼고”', '“음악 넣고”']);
  editor.lock({ cutsLocked: false });
  await answerTypedRequest('군말 빼줘');
  // Removing 음 splits the clip around it. The last segment has no captions, hence `undefined`.
  expect(clip().segments.map(({ captions }) => captions[0]?.text)).toEqual([
    '오늘은',
    '바다에 왔어요',
    undefined,
  ]);
});

// The caption step needs no choice but waits with the rotation, so nothing is in the history until
// the card is answered. An answer given while `second` is open is ignored, and so is `mirror`,
// after which the card can still be answered.
test('a question card waits with all its steps, and is answered once and only for its clip', async () => {
  editor.open(fixtureProject(''));
  await answerTypedRequest('자막 크게 하고 90도 돌려줘');
  const { id, state } = turn();
  editor.openClip('second');
  await runPlannedCard(id, { 1: 'cw' });
  editor.openClip('first');
  await runPlannedCard(id, { 1: 'mirror' });
  expect([state, steps()]).toEqual(['plan', 0]);
  // Both calls start before either has finished. Were both carried out, the captions would grow
  // twice and the clip would turn to 180 degrees instead of 270.
  await Promise.all([runPlannedCard(id, { 1: 'ccw' }), runPlannedCard(id, { 1: 'ccw' })]);
  expect([clip().design.rotate, clip().design.captionScale, steps()]).toEqual([270, 1.1, 1]);
});

// Renaming the clip makes another edit the newest one, which hides the chip. The first undo makes
// the turn's edit the newest again, and the second takes that edit back too.
test('the chip goes with the next edit and comes back with undo', async () => {
  open();
  await answerTypedRequest('자막 크게');
  editor.dispatch({ type: 'rename-clip', clipId: 'clip', title: '산' });
  expect(chip()).toBeNull();
  editor.undo();
  expect(chip()).toMatchObject({ key: turn().undoKey, adjust: { kind: 'size', target: 'caption' } });
  editor.undo();
  expect(chip()).toBeNull();
});

const layers: Design['layers'] = [
  { id: 'cat', kind: 'image', path: '/cat.png', from: 0, to: 3, x: 0, y: 0, w: 0.2 },
];
// A clause without a subject takes it from the one before, so 노란색으로 is about the title. Where two
// colours are named, the wanted one counts: 까만색 gives `ink`. A picture at the left edge that is
// moved down stays on the left, as `bottom-left`.
test.each<[string, Design, object | undefined]>([
  ['제목 크게 하고 노란색으로', {}, { kind: 'color', target: 'title', want: 'yellow' }],
  ['자막 하얀색인데 안 보여 까만색으로', {}, { kind: 'color', target: 'caption', want: 'ink' }],
  ['자막 배경 노란색으로', {}, undefined],
  [
    '로고 오른쪽으로 옮겨줘',
    { brand: { name: '바다' } },
    { kind: 'position', target: 'brand', want: 'top-right' },
  ],
  ['사진 아래로 옮겨줘', { layers }, { kind: 'position', target: 'element', id: 'cat', want: 'bottom-left' }],
])('「%s」 offers its chip', async (text, design, adjust) => {
  open(design);
  await answerTypedRequest(text);
  expect(chip()?.adjust).toEqual(adjust);
});

/**
 * `sayAsk` is a mock, so tests can count the calls and read the requests. The cast only satisfies
 * the type; `answer` may return any reply.
 */
const serverThat = (answer: (request: SayRequest) => object, supported = true) => ({
  saySupported: async () => supported,
  sayAsk: vi.fn(async (request: SayRequest) => answer(request) as { ok: false }),
});
const faster = (text: string): SayStep => ({ intent: 'speed', args: { speed: 1.5 }, text });

test('the server gets only what the rules left, and adds only steps for that', async () => {
  open();
  // Of the three steps in the second reply only one may be used. This one belongs to a clause that
  // the rules had already read, and the text 딴 말 isn't in the request, so the speed becomes 1.5
  // and not 2.
  const hide: SayStep = { intent: 'caption-show', args: { show: 'off' }, text: '자막 빼지 마' };
  const answers = [
    { ok: false, reason: 'repeat' },
    {
      ok: true,
      steps: [hide, faster('박진감 넘치게'), { ...faster('딴 말'), args: { speed: 2 } }],
      near: null,
    },
  ];
  // Each call takes the next reply: `repeat` makes the client ask once more, and the second reply
  // has the steps.
  const server = serverThat(() => answers.shift()!);
  await answerTypedRequest('박진감 넘치게 해 주고 제목 크게 하고 자막 빼지 마', server);
  const [first, second] = server.sayAsk.mock.calls.map(([request]) => request);
  // The second request needs a new `requestId`. The text holds just the clause that the rules
  // couldn't read.
  expect([isSayRequest(first), first!.text, first!.requestId === second!.requestId]).toEqual([
    true,
    '박진감 넘치게 해 주고',
    false,
  ]);
  // The lines follow the order of the request, although the title was read before the server
  // answered. The one miss is 자막 빼지 마.
  expect([turn().lines, turn().misses.length, steps()]).toEqual([
    ['1.5배속으로 바꿨어요', '제목을 키웠어요'],
    1,
    1,
  ]);
});

// A time such as 10초에, or a place that isn't part of the subject, asks for something other than a
// picture at the playhead, so nothing is added. In the last row 책상 위에 belongs to the subject
// itself, and the picture comes.
test.each([
  ['10초에 강아지 사진 넣어줘', '강아지', 'unknown'],
  ['책상 위에 강아지 사진 넣어줘', '강아지', 'unknown'],
  ['책상 위에 놓인 책 사진 넣어줘', '책상 위에 놓인 책', 'done'],
])(
  'of pictures that the server reads, only those for the playhead come: %s',
  async (text, subject, state) => {
    open();
    const step: SayStep = { intent: 'image-add', args: { subject }, text: `${subject} 사진 넣어줘` };
    await answerTypedRequest(
      text,
      serverThat(() => ({ ok: true, steps: [step], near: null })),
    );
    expect([turn().state, steps()]).toEqual([state, Number(state === 'done')]);
  },
);

// An unsupported server isn't asked at all, and one that replies `off` is asked once, without the
// second try that `repeat` gets. The caption clause is carried out both times.
test('a server that is off or fails costs only the clause that it was asked about', async () => {
  for (const supported of [false, true]) {
    open();
    const server = serverThat(() => ({ ok: false, reason: 'off' }), supported);
    await answerTypedRequest('자막 크게 하고 영화처럼 만들어줘', server);
    expect([server.sayAsk.mock.calls.length, turn().state, turn().misses.length]).toEqual([
      Number(supported),
      'done',
      1,
    ]);
  }
});

// The cut is planned first, but the drawing ends after the edges have moved. The plan has to
// survive that: 10 seconds minus 2 gives 8, within 0.05, and the picture is added as well.
test('a cut is still made though word times have moved its edges while a picture was drawn', async () => {
  open();
  whileDrawing = () => editor.amend(wordsMeasured(0.07));
  await answerTypedRequest('앞에 2초 잘라줘. 고양이 그림 넣어줘');
  expect([playedLength(clip()), clip().design.layers?.length]).toEqual([expect.closeTo(8, 1), 1]);
});

// With no project open, the layer can't go through the editor. The project is loaded and saved
// through `qxDesktop` instead, and the last save must contain the picture. `whileDrawing` keeps
// this value afterwards, but the tests below draw nothing.
test('a picture reaches the project that was closed while it was drawn', async () => {
  open();
  whileDrawing = editor.close;
  const save = vi.fn(async (_: { project: Project }) => ({ ok: true }));
  const load = async () => ({ ok: true, project: sampleProject });
  vi.stubGlobal('qxDesktop', { project: { load, save } });
  await answerTypedRequest('고양이 그림 넣어줘');
  expect(save.mock.lastCall![0].project.clips[0]!.design.layers).toMatchObject([{ path: '/cat.png' }]);
  vi.unstubAllGlobals();
});

// The clip is switched inside the server's reply, so the answer arrives for a clip that is no
// longer open. It must not be applied to `second` either.
test('an answer that comes after another clip was opened changes neither', async () => {
  editor.open(fixtureProject(''));
  const server = serverThat(({ text }) => {
    editor.openClip('second');
    return { ok: true, steps: [faster(text)], near: null };
  });
  await answerTypedRequest('박진감 넘치게 해줘', server);
  expect([turn().state, steps()]).toEqual(['unknown', 0]);
});

// In the first round the clip already plays at 1.5, so the server's step changes nothing and
// `paid` is given back. In the second round the same step works at speed 1, and the list of calls
// still holds only the first one.
test('the same text gets the server’s answer again when nothing came of it', async () => {
  const back = vi.fn(async () => {});
  vi.stubGlobal('qxDesktop', { orders: { giveBack: back } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const server = serverThat(({ text }) => ({
    ok: true,
    steps: [faster(text)],
    near: null,
    orders: ['paid'],
  }));
  for (const speed of [1.5, 1] as const) {
    open({ speed });
    await answerTypedRequest('박진감 넘치게 해줘', server);
    expect([turn().state, back.mock.calls]).toEqual([speed === 1 ? 'done' : 'unknown', [[['paid']]]]);
  }
});
