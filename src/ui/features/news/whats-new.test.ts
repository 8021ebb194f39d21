import { expect, test } from 'vitest';
import { whatsNewToShow } from './whats-new.ts';

const NEWS = ['1.11.0', '1.10.0', '1.9.0'].map((version) => ({
  id: version,
  version,
  name: '',
  line: '',
  tab: '',
}));

test.each([
  ['dev', null, true, [], false],
  ['1.10.0', null, false, [], true],
  ['1.10.0', null, true, ['1.10.0', '1.9.0'], false],
  ['1.10.0', '1.9.0', false, ['1.10.0'], false],
  ['1.10.0', '1.10.0', true, [], false],
  ['1.10.0', '1.11.0', true, [], true],
  ['1.10.1', '1.10.0', true, [], true],
])('version %s after %s (tour seen: %s) shows %j', (appVersion, seenVersion, seenTour, ids, markSeen) => {
  const answer = whatsNewToShow({ appVersion, seenVersion, seenTour }, NEWS);
  expect([answer.show.map(({ id }) => id), answer.markSeen]).toEqual([ids, markSeen]);
});
