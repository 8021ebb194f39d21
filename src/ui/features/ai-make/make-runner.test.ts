import { expect, test, vi } from 'vitest';
import type { AiFeatures } from '#ai/create/ai-features.ts';
import { paidRequest } from '../../../../test/fixtures/paid-answers.ts';
import type { AiDraft } from './ai-request.ts';
import { aiMake, editDraft, showMadeBy } from './ai-store.ts';
import { makeFromForm, makeWithAi, takeReceived } from './make-runner.ts';

test('comments that came while another user was signed in are there for the one who ordered them', async () => {
  const comments = [{ nick: '갈매기', text: '바다다' }];
  const write = vi.fn(async () => {
    showMadeBy('jiyoung');
    return { ok: true, status: 'done', comments };
  });
  const { ask: create, orders } = paidRequest('/api/copy', write);
  const features = async () => ({ on: ['comments'], made: {}, pending: [] });
  vi.stubGlobal('qxDesktop', { shorts: { ai: { features, create } }, orders });
  const press = async () => {
    showMadeBy('minsu');
    await makeWithAi({ kind: 'comments', option: 'five', tone: 'empathy', prompt: '바다' }, 'clip');
    return aiMake.get().comments.clip;
  };
  expect(await press()).toBeUndefined();
  expect([await press(), write.mock.calls.length]).toMatchObject([{ comments, isUsed: false }, 1]);
  vi.unstubAllGlobals();
});

test('comments of an earlier press stay below the new ones', async () => {
  const written = [1, 2].map((press) => ({ nick: '갈매기', text: `바다 ${press}` }));
  let presses = 0;
  const create = async () => ({ ok: true, status: 'done', comments: [written[presses++]] });
  const features = async () => ({ on: ['comments'], made: {}, pending: [] });
  vi.stubGlobal('qxDesktop', { shorts: { ai: { features, create } } });
  for (const _ of written)
    await makeWithAi({ kind: 'comments', option: 'five', tone: 'empathy', prompt: '바다' }, 'other');
  expect(aiMake.get().comments.other).toMatchObject({ comments: [written[1]], earlier: [written[0]] });
  vi.unstubAllGlobals();
});

test('the form asks for the same again, though playhead, clip and application have moved on', async () => {
  const items = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
  });
  const models = [{ id: 'quick', look: 'quick', options: ['5s', '10s'] }];
  const offer = { on: ['video', 'music'], options: { music: ['fit'] }, video: { models } } as AiFeatures;
  const answers: object[] = [{ ok: false, reason: 'late' }];
  const create = vi.fn(async (_: object) => answers.pop() ?? { ok: true, asset: { kind: 'x', path: 'x' } });
  const listAll = async () => [];
  vi.stubGlobal('qxDesktop', { shorts: { ai: { features: async () => null, create }, assets: { listAll } } });

  async function press(words: string, seconds: number, choices: Partial<AiDraft> = {}) {
    vi.resetModules();
    const [{ aiMake: form, editDraft: edit }, { makeFromForm }] = [
      await import('./ai-store.ts'),
      await import('./make-runner.ts'),
    ];
    edit(choices);
    const suggestions = { video: words };
    await makeFromForm(form.get().draft, offer, { projectId: 'p', clipId: 'c', seconds, suggestions });
    return form.get().draft;
  }
  await press('바다', 10, { kind: 'video', options: { video: '10s' }, tone: 'funny' });
  expect(await press('하늘', 10)).toMatchObject({ prompt: '', tone: 'funny' });
  answers.push({ ok: false, reason: 'late' });
  await press('', 9.98, { kind: 'music', prompt: '잔잔하게', vocals: true });
  expect(await press('', 10.02)).toMatchObject({ prompt: '잔잔하게', musicSeconds: null });

  const [video, again, music, anew] = create.mock.calls.map(([request]) => request);
  expect(video).toMatchObject({ prompt: '바다', option: '10s' });
  expect(again).toEqual(video);
  expect(anew).toEqual(music);
  vi.unstubAllGlobals();
});

test('a picture whose answer was lost isn’t ordered once more by a press just as it comes', async () => {
  const create = vi.fn(async () => ({ ok: false, reason: 'late' }));
  const listAll = async () => [];
  vi.stubGlobal('qxDesktop', { shorts: { ai: { features: async () => null, create }, assets: { listAll } } });
  editDraft({ kind: 'image', prompt: '고양이' });
  const press = () => makeFromForm(aiMake.get().draft, { on: ['image'] } as AiFeatures);
  await press();
  const [[asked]] = create.mock.calls as unknown as [[{ kind: 'image'; option: string; prompt: string }]];
  const asset = { kind: 'image', path: '/cat.png' };
  await takeReceived({ ...asked, result: { ok: true, status: 'done', asset } as never });
  await press();
  expect(create).toHaveBeenCalledTimes(1);
  vi.spyOn(Date, 'now').mockReturnValueOnce(Date.now() + 5000);
  await press();
  expect(create).toHaveBeenCalledTimes(2);
  vi.unstubAllGlobals();
});
