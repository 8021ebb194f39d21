import { expect, test } from 'vitest';
import { AUTO_ASK_KEYS, appAutoAsk } from './auto-ask.ts';

const FACTS = { projectId: 'p', fingerprint: 'f', on: true, autoDraft: false, signedIn: true, canCall: true };

test.each<[Record<string, string>, Partial<typeof FACTS>, boolean]>([
  [{ [AUTO_ASK_KEYS.asked('other')]: '1' }, {}, true],
  [{ [AUTO_ASK_KEYS.asked('f')]: '1' }, {}, false],
  [{ [AUTO_ASK_KEYS.ownPath('p')]: '1' }, {}, false],
  [{}, { on: false }, false],
  [{}, { autoDraft: true }, false],
  [{}, { signedIn: false }, false],
])('with %j stored and %j, the server is asked unbidden: %s', (stored, facts, expected) => {
  expect(appAutoAsk({ getItem: (key) => stored[key] ?? null }, { ...FACTS, ...facts })).toBe(expected);
});
