/*
 * Tests the request frame and the push functions against small stubs. `createFrame` builds a frame
 * whose `requests` stub keeps the handlers in a map, and `ask` calls them as a page with a given
 * address would. The consent and keep-awake stubs write to a shared `steps` list, which shows the
 * order in which the checks and the work happen.
 */
import { expect, test } from 'vitest';
import type { RequestEvent, RequestHandler, Requests, Win } from '#platform/types.ts';
import type { AskerEvent } from './contract.ts';
import { createPush, pushToAsker } from './push.ts';
import { type ConsentGate, createRequestFrame } from './request-frame.ts';

const OWN_PAGE = 'file:///opt/tessaline/ui/index.html';

/**
 * Without a rule the gate must not be run at all, so a call to `run` fails the test.
 */
const NO_RULES: ConsentGate = { gateRuleOf: () => undefined, run: () => expect.unreachable() };

function createFrame(consent = NO_RULES) {
  const steps: string[] = [];
  const channels = new Map<string, RequestHandler>();
  const requests: Pick<Requests, 'handle'> = {
    handle(channel, handler) {
      // A second handler for a channel is an error here, so a double registration shows up in the
      // tests.
      if (channels.has(channel)) throw new Error(`${channel} has a handler`);
      channels.set(channel, handler);
    },
  };
  const frame = createRequestFrame({
    requests,
    ownPages: [OWN_PAGE, 'http://localhost:5173'],
    productName: 'Tessaline',
    consent,
    keepAwake: {
      async during(reason, work) {
        steps.push(`hold ${reason}`);
        try {
          return await work();
        } finally {
          // The release belongs in `finally`, because the test below lets the work throw and still
          // expects this step.
          steps.push('release');
        }
      },
    },
  });
  // Being async, `ask` turns an error thrown directly by the handler into a rejection that
  // `rejects` can check.
  const ask = async (channel: string, payload?: unknown, frameUrl = OWN_PAGE) =>
    channels.get(channel)!({ frameUrl } as RequestEvent, payload);
  return { frame, ask, steps };
}

test("only the application's own page is served", async () => {
  const { frame, ask } = createFrame();
  frame.registerTrustedShortsHandle('qx:shorts:project:list', () => []);
  for (const url of [OWN_PAGE, `${OWN_PAGE}?theme=dark#home`, 'http://localhost:5173/']) {
    expect(await ask('qx:shorts:project:list', undefined, url), url).toEqual([]);
  }
  // These fail for different reasons: no address at all, another file, another port, a host that
  // merely begins like the page server, the right address hidden in a hash, and a page without a
  // host.
  for (const url of [
    '',
    'file:///home/user/downloads/index.html',
    'http://localhost:8080/',
    'http://localhost:5173.example.com/',
    `https://example.com/#${OWN_PAGE}`,
    'data:text/html,x',
  ]) {
    await expect(ask('qx:shorts:project:list', undefined, url), url).rejects.toThrow(
      'Tessaline IPC is only available from the bundled app UI',
    );
  }
});

test('a consent is settled before the machine is kept awake, for the core as for the page', async () => {
  const rules = new Map<string, object>([['qx:shorts:recommend', {}]]);
  let agreed = false;
  const { frame, ask, steps } = createFrame({
    gateRuleOf: (channel) => rules.get(channel),
    run(_channel, handler, event, args) {
      steps.push('question');
      return agreed ? handler(event, ...args) : { ok: false, reason: 'age' };
    },
  });
  frame.registerTrustedShortsHandle('qx:shorts:recommend', (_event, payload) => {
    steps.push(`work ${payload}`);
    throw new Error('no answer');
  });
  frame.registerTrustedShortsHandle('qx:shorts:say:ask', () => ({ ok: false, reason: 'asked' }));
  rules.set('qx:shorts:say:ask', {});

  expect(await ask('qx:shorts:recommend', 1)).toEqual({ ok: false, reason: 'age' });
  agreed = true;
  await expect(ask('qx:shorts:recommend', 2)).rejects.toThrow('no answer');
  // Core code takes the handler from `trustedShortsHandlers`. This event has no `frameUrl`, so the
  // address isn't checked, but the consent and the hold still apply.
  const silent: AskerEvent = { sender: { isDestroyed: () => false, send() {} } };
  await expect(
    frame.trustedShortsHandlers.get('qx:shorts:recommend')?.(silent, 3 as never),
  ).rejects.toThrow();
  const run = ['question', 'hold recommend'];
  // The first `question` is the refused request, which neither holds the machine nor starts work.
  // The two agreed requests, 2 from the page and 3 from the core, then take the same four steps.
  expect(steps).toEqual(['question', ...run, 'work 2', 'release', ...run, 'work 3', 'release']);
  // A consent rule that is added after its channel was registered has no effect.
  expect(await ask('qx:shorts:say:ask')).toEqual({ ok: false, reason: 'asked' });
});

test('pushes reach the page that asked, the main window or all, never a closed one', () => {
  const seen: string[] = [];
  const window = (name: string, gone = false) =>
    ({
      isDestroyed: () => gone,
      page: { isDestroyed: () => gone, send: (channel: string) => seen.push(`${name} ${channel}`) },
    }) as unknown as Win;
  // The closed window is in the list for all windows and is also used as an asker, so both ways of
  // sending must leave it out.
  const [main, other, closed] = [window('main'), window('other'), window('closed', true)];
  const push = createPush({ windows: () => [main, other, closed], mainWindow: () => main });
  push('qx:shorts:jobs:state', []);
  // This push goes to the main window alone, although `windows` lists the other one too.
  push('qx:shorts:update:state', {} as never);
  pushToAsker({ sender: other.page }, 'qx:shorts:render-batch-item', {} as never);
  pushToAsker({ sender: closed.page }, 'qx:shorts:render-batch-item', {} as never);
  expect(seen).toEqual([
    'main qx:shorts:jobs:state',
    'other qx:shorts:jobs:state',
    'main qx:shorts:update:state',
    'other qx:shorts:render-batch-item',
  ]);
});
