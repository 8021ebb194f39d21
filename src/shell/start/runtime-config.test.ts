import { expect, test } from 'vitest';
import { readBuiltFlavor } from './flavor.ts';
import { loadRuntimeConfig, runtimeConfigText } from './runtime-config.ts';

const brand = { updateFeedUrl: 'https://feed.invalid/updates' };
const load = (baked: unknown, env = {}) => loadRuntimeConfig({ baked, brand, env });
const baked = load({
  channel: 'dev',
  serverBaseUrl: 'https://server.invalid',
  privacyUrl: "https://site.invalid/o'privacy",
});

test.each(['pomka', 'church'] as const)(
  'what a build writes for %s reads back, edition and all',
  (flavor) => {
    const text = runtimeConfigText({ flavor, ...baked });
    expect(readBuiltFlavor(text)).toBe(flavor);
    const module = { exports: {} };
    new Function('module', text)(module);
    expect(load(module.exports)).toEqual(baked);
  },
);

test('without a build the servers and pages are off', () => {
  expect(load(null)).toMatchObject({
    channel: 'production',
    buildCommit: null,
    updateFeedUrl: brand.updateFeedUrl,
    updatePublicKey: '',
    serverBaseUrl: '',
    privacyUrl: '',
  });
});

test('an empty variable switches a server off and leaves a page where it is', () => {
  const server = (env: Record<string, string>) => load(baked, env).serverBaseUrl;
  expect(server({ QX_SERVER_URL: '', QX_RECOMMEND_URL: 'http://localhost:1' })).toBe('');
  expect(server({ QX_RECOMMEND_URL: 'http://localhost:1' })).toBe('http://localhost:1');
  expect(load(baked, { QX_PRIVACY_URL: '' }).privacyUrl).toBe(baked.privacyUrl);
  expect(load(baked, { QX_PRIVACY_URL: 'https://x.invalid' }).privacyUrl).toBe('https://x.invalid');
});
