import { expect, test, vi } from 'vitest';
import { paidRequest } from '../../../../test/fixtures/paid-answers.ts';
import { aiMake, editDraft, showMadeBy } from './ai-store.ts';
import { makeWithAi } from './make-runner.ts';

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

test('after a restart, the form asks for the same comments as before, which may have come meanwhile', async () => {
  const items = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
  });
  editDraft({ prompt: '바다', tone: 'funny' });
  vi.resetModules();
  const next = await import('./ai-store.ts');
  expect(next.aiMake.get().draft).toMatchObject({ prompt: '바다', tone: 'funny' });
  vi.unstubAllGlobals();
});
