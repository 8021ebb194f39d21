import { expect, test, vi } from 'vitest';
import { createFollowTimer, type FollowState } from './follow-timer.ts';

test.each<[string, Partial<FollowState>[], string[]]>([
  ['only the last word counts', [{ here: '비교' }, { here: '구독' }], ['구독']],
  ['the word of the start is not new', [{}], []],
  ['the query is that word already', [{ here: '구독', q: '구독' }], []],
  ['it waits while the clip plays', [{ here: '구독' }, { here: '구독', playing: true }], []],
  ['and follows when it stops', [{ here: '구독', playing: true }, { here: '구독' }], ['구독']],
  ['typing drops the word for good', [{ here: '구독' }, { here: '구독', typed: true }, { here: '구독' }], []],
])('%s', (_, updates, followed) => {
  vi.useFakeTimers();
  const heard: string[] = [];
  const timer = createFollowTimer((query) => heard.push(query));
  const update = (change?: Partial<FollowState>) =>
    timer.update({ here: '처음', typed: false, playing: false, q: '', ...change });
  update();
  vi.runAllTimers();
  updates.forEach(update);
  vi.runAllTimers();
  vi.useRealTimers();
  expect(heard).toEqual(['처음', ...followed]);
});
