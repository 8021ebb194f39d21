import { expect, onTestFinished, test, vi } from 'vitest';
import { KEEP_MS } from '#channel/fetched-fields.ts';
import { EXAMPLE } from './example.ts';
import { PLANS } from './ko-my-channel.ts';

test('a paid analysis is there again for who returns to its channel, and after the next start', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  const insights = vi.fn(async () => ({ ok: true, insights: EXAMPLE as object, isCut: false }));
  vi.stubGlobal('qxDesktop', { shorts: { channel: { insights, onPart: () => () => {} } } });
  const { auth } = await import('#ui/account/auth-store.ts');
  auth.set({ state: { signedIn: true, email: 'minsu' } as never });
  const { channel, analyzeChannel, showEarlierAnalysis } = await import('./channel-store.ts');
  const shown = [];
  for (const input of ['@sea', '@hill', 'youtube.com/@Sea', '@sea']) {
    channel.set({ input });
    await analyzeChannel();
    shown.push(channel.get().analysis);
  }
  // Who sees it already wants a new one.
  expect([shown[2] === shown[0], insights.mock.calls.length]).toEqual([true, 3]);
  expect(channel.get().analysis?.insights.channel).toEqual(EXAMPLE.channel);

  // All of them are within reach.
  const seen = new Set([channel.get().analysis]);
  for (const _ of shown) {
    showEarlierAnalysis();
    seen.add(channel.get().analysis);
  }
  expect(seen).toEqual(new Set(shown));
  channel.set({ input: '@sea' });
  await analyzeChannel();

  // The connection breaks after the figures.
  const { sections, topics, ...figures } = EXAMPLE;
  insights.mockResolvedValue({ ok: true, insights: { ...figures, topics: [], sections: {} }, isCut: true });
  await analyzeChannel();
  expect(channel.get().analysis).toMatchObject({ isCut: false, insights: { sections, topics } });
  channel.set({ input: '@lake' });
  await analyzeChannel();
  expect(channel.get().analysis).toMatchObject({ isCut: true, insights: { sections: {} } });

  // The answer may still be on its way, and only the same wish gets it.
  const asked = { input: '@river', picked: ['aaaaaaaaaaa'], seed: 'autumn', withScript: true };
  channel.set(asked);
  const { analysis } = channel.get();
  const startAs = async (email: string) => {
    vi.resetModules();
    const next = await import('./channel-store.ts');
    (await import('#ui/account/auth-store.ts')).auth.set({ state: { signedIn: true, email } as never });
    return next.channel.get();
  };
  const nothing = { input: '', seed: '', analysis: null };
  expect(await startAs('jiyoung')).toMatchObject(nothing);
  expect(await startAs('minsu')).toMatchObject({ ...asked, analysis });
  vi.useFakeTimers({ now: Date.now() + KEEP_MS, toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  expect(await startAs('minsu')).toMatchObject({ analysis: null });
  expect(kept.get('channel-analysis')).toBe('[]');
});

test('a plan whose answer was lost takes the place of the message that it comes', async () => {
  const items: object[] = [{ id: 'p_000000000001' }];
  const list = async () => ({ ok: true, items: [...items], corrupt: false });
  const video = { id: 'aaaaaaaaaaa', title: 'sea', channelTitle: '', seenAt: '2026-01-01T00:00:00.000Z' };
  const saved = { list: async () => ({ ok: true, items: [video] }) };
  const plan = vi.fn(async (): Promise<object> => ({ ok: true, items: items.slice(0, 1) }));
  const areComing = vi.fn(async () => true);
  const shorts = { channel: { plan, plans: { list } }, discover: { saved } };
  vi.stubGlobal('qxDesktop', { shorts, orders: { areComing } });
  const { auth } = await import('#ui/account/auth-store.ts');
  auth.set({ state: { signedIn: true } as never });
  const { channel, makePlans, readPlans } = await import('./channel-store.ts');
  await readPlans();
  channel.set({ picked: [video.id], open: null });
  plan.mockResolvedValueOnce({ ok: false, reason: 'late' });
  await makePlans();
  await readPlans();
  expect(channel.get()).toMatchObject({ planNote: { text: PLANS.coming }, open: null });
  items.unshift({ id: 'p_000000000002' });
  await readPlans();
  expect(channel.get()).toMatchObject({ planNote: { text: PLANS.madeCount(1) }, open: 'p_000000000002' });
  channel.set({ planNote: { text: PLANS.coming } });
  areComing.mockResolvedValue(false);
  await readPlans();
  expect(channel.get().planNote).toEqual({ text: PLANS.lost, failed: true });

  // The core brings them once more to whoever presses just then.
  await makePlans();
  expect(channel.get().planNote).toEqual({ text: PLANS.known });
  items.unshift({ id: 'p_000000000003' });
  await makePlans();
  expect(channel.get().planNote).toEqual({ text: PLANS.madeCount(1) });
});
