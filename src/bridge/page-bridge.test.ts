/*
 * Bundles the page script once with esbuild and runs it in a fresh `node:vm` context for each
 * `openPage`, so the tests see the global that a page would see. The transport handed to the
 * script is a stub that records requests in `sent` and keeps listeners by channel. Tests call
 * methods of `qxDesktop` and compare `sent`, or use `push` to play the part of the desktop side.
 */
import { createContext, runInContext } from 'node:vm';
import { build } from 'esbuild';
import { beforeAll, expect, test } from 'vitest';
import type { PageTransport } from '#platform/types.ts';
import type { QxDesktop } from './contract.ts';

let script: string;
beforeAll(async () => {
  const { outputFiles } = await build({
    entryPoints: ['src/bridge/page-script.ts'],
    bundle: true,
    format: 'iife',
    platform: 'browser',
    write: false,
    logLevel: 'error',
  });
  // With `write: false` the bundle stays in memory, and the single entry point gives a single
  // output file.
  script = outputFiles[0]!.text;
});

function openPage(args: string[] = []) {
  const sent: unknown[][] = [];
  const listeners = new Map<string, Set<(value: unknown) => void>>();
  const transport: PageTransport = {
    platform: 'darwin',
    args,
    invoke: async (...request) => {
      // Each entry is the channel followed by its arguments, so the tests also notice an argument
      // too many or too few.
      sent.push(request);
    },
    on(channel, listener) {
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(listener));
      return () => all.delete(listener);
    },
    pathForFile: async (file) => `/영상/${file.name}`,
  };
  const page = createContext({ handedIn: transport });
  // The bundle reads a free name `transport`. The block gives it that constant without making it a
  // global of the page.
  runInContext(`{ const transport = handedIn; ${script} }`, page);
  const push = (channel: string, value: unknown) =>
    listeners.get(channel)?.forEach((listener) => {
      listener(value);
    });
  return { qxDesktop: runInContext('qxDesktop', page) as QxDesktop, sent, listeners, push };
}

test('each method sends what its channel expects', () => {
  const { qxDesktop, sent } = openPage();
  const { shorts, telemetry, sample, transcribe } = qxDesktop;
  const click = { type: 'click' };
  const cases: [method: unknown, given: unknown[], request: unknown[]][] = [
    [shorts.openPrivacy, [click], ['qx:shorts:open-privacy']],
    [shorts.renderFrame, [{ a: 1 }, 'index'], ['qx:shorts:render-frame', { a: 1 }]],
    [shorts.renderFrame, [], ['qx:shorts:render-frame', undefined]],
    [shorts.channel.plans.remove, [{ id: 'p' }], ['qx:shorts:channel:plans:remove', { id: 'p' }]],
    [shorts.renderShort, [{ a: 1 }, { b: 2 }], ['qx:shorts:render-short', { a: 1 }, { b: 2 }]],
    [shorts.openLink, ['https://a.b'], ['qx:shorts:open-link', { url: 'https://a.b' }]],
    [
      telemetry.event,
      ['opened', { n: 1 }],
      ['qx:shorts:telemetry:event', { name: 'opened', props: { n: 1 } }],
    ],
    [shorts.myStats.refresh, [click], ['qx:shorts:my-stats:refresh', {}]],
    [sample.open, [{ id: 7 }], ['qx:shorts:sample:open', {}]],
    [sample.open, [{ id: 'a', more: 1 }], ['qx:shorts:sample:open', { id: 'a' }]],
    [transcribe.cancel, [], ['qx:shorts:transcribe:cancel', null]],
    [shorts.ebook.pdf, [{ html: '' }], ['qx:ebook:pdf', { html: '' }]],
  ];
  // The methods are called without their object, so they can't rely on `this`. The stub records
  // before its promise settles, so nothing has to be awaited here.
  for (const [method, given] of cases) (method as (...args: unknown[]) => void)(...given);
  expect(sent).toEqual(cases.map((row) => row[2]));
});

test('listeners are independent and leave for good', () => {
  const { qxDesktop, listeners, push } = openPage();
  const seen: unknown[] = [];
  const leave = qxDesktop.jobs.onState((value) => seen.push(['first', value]));
  qxDesktop.jobs.onState((value) => seen.push(['second', value]));
  push('qx:shorts:jobs:state', 1);
  leave();
  // Leaving twice must do no harm: the second listener still gets the value 2 below.
  leave();
  push('qx:shorts:jobs:state', 2);
  expect(seen).toEqual([
    ['first', 1],
    ['second', 1],
    ['second', 2],
  ]);

  // Something that isn't a function still gives back a function to call, but nothing is registered
  // for the channel.
  qxDesktop.transcribe.onState(null as never)();
  expect(listeners.has('qx:shorts:transcribe:state')).toBe(false);
  const hidden: unknown[] = [];
  qxDesktop.shorts.autoDraft.onWindowHidden((value) =>
    hidden.push((value as { rendering: boolean }).rendering),
  );
  // Just the value `true` counts as rendering, so the number 1 arrives as false.
  push('qx:shorts:auto-draft:window-hidden', { rendering: 1 });
  push('qx:shorts:auto-draft:window-hidden', { rendering: true });
  expect(hidden).toEqual([false, true]);
});

test('the page gets one frozen object, with the church part only in that edition', async () => {
  const { qxDesktop } = openPage();
  expect(Object.keys(qxDesktop).slice(0, 2)).toEqual(['platform', 'telemetry']);
  expect([qxDesktop, qxDesktop.shorts, qxDesktop.shorts.keep].every(Object.isFrozen)).toBe(true);
  expect(await qxDesktop.shorts.getPathForFile({ name: 'a.mp4' } as File)).toBe('/영상/a.mp4');

  const church = openPage(['--qx-flavor=church']);
  // `profile` sends no arguments, so its request consists of the channel alone.
  church.qxDesktop.church?.profile();
  expect(church.sent).toEqual([['church:profile']]);
});
