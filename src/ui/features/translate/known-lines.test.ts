import { expect, test, vi } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { keepReplaced } from './known-lines.ts';

test('the replaced translations of many long talks leave room for all else that the page keeps', () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  const [clip] = sampleProject.clips;
  const [cut] = clip!.segments;
  for (let talk = 0; talk < 50; talk++) {
    const captions = Array.from({ length: 1000 }, (_, at) => {
      const text = `우리가 서로 사랑해야 한다는 말씀입니다 ${talk}-${at}`;
      return {
        ...cut!.captions[0]!,
        text,
        translation: { language: 'en', text: `We are told to love ${at}` },
      };
    });
    keepReplaced(crypto.randomUUID(), { ...clip!, id: `${talk}`, segments: [{ ...cut!, captions }] }, 'ja');
  }
  const stored = [...kept.values()].join('');
  expect(stored).toContain('49-999');
  expect(stored.length).toBeLessThan(1_000_000);
});
