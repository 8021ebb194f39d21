import { expect, test, vi } from 'vitest';
import { EXAMPLE } from './example.ts';

test('a paid analysis is there again after the next start', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  const insights = async () => ({ ok: true, insights: EXAMPLE });
  vi.stubGlobal('qxDesktop', { shorts: { channel: { insights, onPart: () => () => {} } } });
  const { auth } = await import('#ui/account/auth-store.ts');
  auth.set({ state: { signedIn: true } as never });
  const { channel, analyzeChannel } = await import('./channel-store.ts');
  channel.set({ input: '@sea' });
  await analyzeChannel();
  const { analysis } = channel.get();
  expect(analysis?.insights.channel).toEqual(EXAMPLE.channel);

  vi.resetModules();
  expect((await import('./channel-store.ts')).channel.get().analysis).toEqual(analysis);
});
