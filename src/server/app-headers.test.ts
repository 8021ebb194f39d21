/*
 * The tests check which headers describe the application, how versions are ordered, and when a 426
 * answer is reported. Version and platform are kept for the whole module, so what one test sets is
 * still there in the next. Requests and the window hook are replaced by functions, so nothing
 * reaches a network.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Os } from '#platform/types.ts';
import { fixFlavor } from '#shared/edition.ts';
import {
  appHeaders,
  attachAppHeadersToRenderer,
  configureAppHeaders,
  isOurServerUrl,
  watchUpdateRequired,
  withAppHeaders,
} from './app-headers.ts';
import { compareVersions } from './version-text.ts';

// The flavor is shared as well. Without this, the church header would also appear in later tests.
afterEach(() => fixFlavor('pomka'));

test('the application names itself, and nobody else can', () => {
  configureAppHeaders('1.2.3', 'win32');
  // The names differ in case and must still be replaced. The flavor is removed although the
  // application sends none of its own here.
  const forged = { 'X-Pomka-Version': '9.9.9', 'x-pomka-platform': 'mac', 'X-Pomka-Flavor': 'church' };
  const headers = { ...forged, Accept: 'a' };
  const own = { 'x-pomka-version': '1.2.3', 'x-pomka-platform': 'win' };
  expect(withAppHeaders({ method: 'POST', headers })).toEqual({
    method: 'POST',
    headers: { Accept: 'a', ...own },
  });
  for (const given of [new Headers(headers), Object.entries(headers)]) {
    const sent = new Headers(withAppHeaders({ headers: given }).headers);
    expect(Object.fromEntries(sent)).toEqual({ accept: 'a', ...own });
  }
  expect(withAppHeaders()).toEqual({ headers: own });
  fixFlavor('church');
  expect(appHeaders()).toEqual({ ...own, 'x-pomka-flavor': 'church' });
});

test.each(['v1.2.3', '1.02.3', '1.2', '1.2.3-', '1.2.3-01', '1.2.3-a..b', `1.2.3-${'a'.repeat(60)}`, null])(
  'no version is sent for %s',
  (text) => expect(configureAppHeaders(text, 'linux')).toEqual({ 'x-pomka-platform': 'mac' }),
);

test('versions come one after another', () => {
  // Lowest first. A text that is no version comes before the others, numbers are compared as
  // numbers (`-2` before `-10`), and a prerelease comes before its release. `1.0.0+7` holds the
  // place of 1.0.0.
  const ordered = [
    ...['none', '0.0.1', '0.9.0', '0.10.0', '1.0.0-1', '1.0.0-2', '1.0.0-10', '1.0.0-alpha', '1.0.0-alpha.1'],
    ...['1.0.0-alpha.beta', '1.0.0-beta.2', '1.0.0+7', '1.0.1'],
  ];
  for (const [place, one] of ordered.entries()) {
    for (const [otherPlace, other] of ordered.entries()) {
      expect([one, other, compareVersions(one, other)]).toEqual([one, other, Math.sign(place - otherPlace)]);
    }
  }
  expect(compareVersions('1.0.0+7', '1.0.0')).toBe(0);
});

test('a refused old version is told of, and the caller still gets the answer', async () => {
  const base = 'https://server.invalid/';
  const told = vi.fn(() => {
    throw new Error('nobody listens');
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const answer = async () => new Response(null, { status: 426 });
  const request = watchUpdateRequired(answer, (url) => isOurServerUrl(url, base), told);
  // Another host, the base without its slash, and a longer host name that begins like the base.
  // None of them lies below the server's address.
  for (const url of ['https://other.invalid/api', 'https://server.invalid', 'https://server.invalid.evil/']) {
    expect((await request(url)).status).toBe(426);
  }
  expect(told).not.toHaveBeenCalled();
  expect((await request(new Request('https://server.invalid/api/transcribe'))).status).toBe(426);
  expect(told).toHaveBeenCalledTimes(1);
  // Without a server the base is empty, and `/api` would match the remaining `/` if that case
  // weren't excluded.
  expect(isOurServerUrl('/api', '')).toBe(false);
});

test("the windows' requests are only touched where they go to the server's own port and path", () => {
  const hook = vi.fn<Os['hook']>();
  const onUpdateRequired = vi.fn();
  for (const base of ['', 'ftp://own.invalid', 'https://own.invalid:8443/'])
    attachAppHeadersToRenderer(hook, base, onUpdateRequired);
  expect(hook).toHaveBeenCalledExactlyOnceWith('https', 'own.invalid', expect.anything());
  const { headers, status } = hook.mock.calls[0]![2];
  const [own, other] = ['https://own.invalid:8443/api/x', 'https://own.invalid/api/x'];
  const forged = { 'X-Pomka-Flavor': 'church' };
  // The second address lacks port 8443, so its headers stay as they were given.
  expect([headers(own, forged), headers(other, forged)]).toEqual([appHeaders(), forged]);
  for (const url of [own, other]) for (const code of [200, 426]) status(url, code);
  expect(onUpdateRequired).toHaveBeenCalledOnce();
});
