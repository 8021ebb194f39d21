import { expect, test } from 'vitest';
import type { AiFeatures } from '#ai/create/ai-features.ts';
import { type AiDraft, aiAssetRequest, FIRST_DRAFT, offeredKinds, typedPrompt } from './ai-request.ts';

const PLAIN: AiFeatures = { on: ['image', 'video', 'music', 'sfx'] };
const RICH: AiFeatures = {
  ...PLAIN,
  options: { image: ['basic', 'thumb', 'sticker'], music: ['30s', 'fit'], sfx: ['5s', '10s', 'custom'] },
  aspects: ['9:16', '1:1'],
  video: {
    models: [
      { id: 'from-picture', look: 'natural', options: ['10s'], from: 'image' },
      { id: 'first', look: 'natural', options: ['5s'] },
      { id: 'second', look: 'natural', options: ['10s'] },
    ],
  },
};

test.each<[Partial<AiDraft>, AiFeatures, object]>([
  [{ options: { image: 'thumb' } }, RICH, { option: 'basic' }],
  [{ aspect: '1:1' }, RICH, { option: 'basic', aspect: '1:1' }],
  [{ aspect: '16:9' }, RICH, { option: 'basic' }],
  [{ aspect: '1:1', options: { image: 'sticker' } }, RICH, { option: 'sticker' }],
  [{ kind: 'video', options: { video: '10s' } }, RICH, { option: '5s', model: 'first' }],
  [{ kind: 'music', vocals: true }, RICH, { option: 'fit', seconds: 43, vocals: true }],
  [{ kind: 'music', musicSeconds: 999 }, RICH, { option: 'fit', seconds: 180 }],
  [{ kind: 'music', musicSeconds: 50 }, PLAIN, { option: '30s' }],
  [{ kind: 'sfx', options: { sfx: '5s' } }, RICH, { option: 'custom', seconds: 2, influence: 0.3 }],
])('the choices %j are settled against the offer', (choices, features, fields) => {
  const draft = { ...FIRST_DRAFT, prompt: ' 바다 ', ...choices };
  expect(aiAssetRequest(draft, features, 42.5)).toEqual({ kind: draft.kind, prompt: '바다', ...fields });
});

test('videos are not offered without a model', () => {
  expect(offeredKinds(PLAIN)).toEqual(['image', 'music', 'sfx']);
});

test('comments are about what was typed for their own clip, not for a picture or another clip', () => {
  const draft = { ...FIRST_DRAFT, prompt: '밤의 시장', about: { clipId: 'bakery', prompt: '빵집' } };
  const comments = { ...draft, kind: 'comments' } as const;
  const typed = [typedPrompt(draft), typedPrompt(comments, 'bakery'), typedPrompt(comments, 'market')];
  expect(typed).toEqual(['밤의 시장', '빵집', '']);
});
