import { expect, test, vi } from 'vitest';
import type { PublicAuthState } from '#server/requests.ts';
import { createSignInGate } from './sign-in-gate.ts';

function setUp(answer: PublicAuthState | undefined, stored: string | null = null) {
  localStorage.setItem('without-ai', String(stored));
  const getState = vi.fn(async () => answer);
  return { getState, gate: createSignInGate(getState), action: vi.fn() };
}
const guest = {
  signedIn: false,
  email: null,
  loginConfigured: true,
  recommendConfigured: true,
  termsAgreedHere: false,
};

test('it asks only where somebody could sign in and has not chosen to go without', async () => {
  const cases: [answer: PublicAuthState | undefined, stored: string | null, asks: boolean][] = [
    [guest, null, true],
    [undefined, null, true],
    [guest, '1', false],
    [{ ...guest, signedIn: true, email: 'a@b.kr' }, null, false],
    [{ ...guest, loginConfigured: false }, null, false],
  ];
  for (const [answer, stored, asks] of cases) {
    const { gate, action } = setUp(answer, stored);
    await gate.run(action);
    expect([gate.get().prompt !== null, action.mock.calls.length]).toEqual(asks ? [true, 0] : [false, 1]);
  }
});

test('one action waits at a time, and runs once the question is answered', async () => {
  const { gate, getState, action } = setUp(guest);
  const other = vi.fn();
  await Promise.all([gate.run(action), gate.run(other)]);
  gate.complete({ ...guest, signedIn: true, recommendConfigured: false });
  expect(gate.get().prompt).toMatchObject({ signedIn: true });
  gate.withoutAi();
  expect([action, other].map((each) => each.mock.calls.length)).toEqual([1, 0]);
  expect(localStorage.getItem('without-ai')).toBe('1');
  await gate.run(other);
  expect(other).toHaveBeenCalledTimes(1);
  expect(getState).toHaveBeenCalledTimes(1);
});
