import { expect, test } from 'vitest';
import { cleanSayReply, isSayRequest, type SayStep, sayAskStep, sayStepFrom } from './say-types.ts';

const step = (intent: string, args: object, more: object = {}) => ({
  intent,
  args,
  text: '고양이 사진',
  ...more,
});
const card = (...values: string[]) => ({
  ask: { question: '어느 쪽이요?', choices: values.map((value) => ({ value, label: value })) },
});

test.each([
  ['trim-edge', { edge: 'end', seconds: 1.26, extra: 1 }, { edge: 'end', seconds: 1.3 }],
  ['trim-edge', { edge: 'end', seconds: 0.49 }, null],
  ['trim-edge', { edge: 'end', seconds: 21_601 }, null],
  ['trim-edge', { edge: 'end', seconds: Number.NaN }, null],
  ['source-volume', { change: 'down', part: 'all' }, { change: 'down' }],
  ['source-volume', { change: 'up', part: 'music' }, null],
  ['source-volume', { change: 'up', times: 3 }, null],
  ['bgm-volume', { change: 'up', times: 3 }, { change: 'up', times: 3 }],
  ['speed', { speed: 3 }, null],
  ['title-set', { text: '  ' }, null],
  ['unknown', { reason: 'other' }, {}],
  ['constructor', {}, null],
])('%s with %j has the arguments %j', (intent, args, kept) => {
  expect(sayStepFrom(step(intent, args))?.args ?? null).toEqual(kept);
});

test('of a reply only what can be done as it stands, or after a sound question, is kept', () => {
  const dropped = [
    step('unknown', {}),
    step('bgm-volume', { change: 'down', times: 2 }),
    step('source-volume', { change: 'down', part: 'remove' }),
    step('source-rotate', { turn: 'mirror' }),
    step('image-add', { subject: '강아지' }),
    step('speed', { speed: 1 }, card('3')),
    step('title-set', { text: '가' }, card('FFmpeg')),
  ];
  const asked = step('speed', { speed: 1 }, { ...card('3', '1.5'), near: 'elsewhere' });
  const { steps, near } = cleanSayReply({
    steps: [...dropped, asked, ...Array(5).fill(step('noise', {}))],
    near: 'x',
  });
  expect(steps).toEqual([step('speed', { speed: 1 }, card('1.5')), ...Array(3).fill(step('noise', {}))]);
  expect(near).toBeNull();
});

test('a card takes only the answers to its own question', () => {
  const upside = step('source-rotate', { turn: 'upside' }, card('flip', 'mirror')) as SayStep;
  expect(sayAskStep(upside, 'mirror')).toEqual(step('source-rotate', { turn: 'mirror' }));
  expect(sayAskStep(upside, 'cw')).toBeNull();
  expect(sayAskStep(step('source-volume', { change: 'down' }) as SayStep, 'music')).toBeNull();
  expect(sayAskStep(step('bgm-volume', { change: 'up', times: 2 }) as SayStep, 'down')).toBeNull();
});

test('a request is refused for any one field that breaks its rule', () => {
  const facts = { titleLines: ['제목'], hasBgm: false, speed: 1, captionY: null };
  const request = { requestId: crypto.randomUUID(), text: '밝게', language: 'ko-KR', facts };
  expect(isSayRequest(request)).toBe(true);
  for (const wrong of [{ requestId: '1' }, { text: '가'.repeat(301) }, { language: 'korean' }])
    expect(isSayRequest({ ...request, ...wrong })).toBe(false);
  for (const wrong of [
    { titleLines: ['', '', '', ''] },
    { speed: 3 },
    { captionY: 101 },
    { titleSize: 'big' },
  ])
    expect(isSayRequest({ ...request, facts: { ...facts, ...wrong } })).toBe(false);
});
