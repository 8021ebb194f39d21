import { expect, test } from 'vitest';
import { AUTO_ASK_KEYS, appAutoAsk } from './auto-ask.ts';

const FACTS = { projectId: 'p', fingerprint: 'f', on: true, autoDraft: false, signedIn: true, canCall: true };

test.each<[string, Partial<typeof FACTS>, boolean]>([
  [AUTO_ASK_KEYS.asked('other'), {}, true],
  [AUTO_ASK_KEYS.asked('f'), {}, false],
  [AUTO_ASK_KEYS.ownPath('p'), {}, false],
  ['', { on: false }, false],
  ['', { autoDraft: true }, false],
  ['', { signedIn: false }, false],
])('with "%s" stored and %j, the server is asked unbidden: %s', (key, facts, expected) => {
  localStorage.setItem(key, '1');
  expect(appAutoAsk({ ...FACTS, ...facts })).toBe(expected);
});
