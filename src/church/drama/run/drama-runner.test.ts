import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { clientAgainstStandIn, testFolder } from '../../../../test/fixtures/ai-client.ts';
import type { Reply } from '../../../../test/fixtures/stand-in/family.ts';
import type { DramaProgress, DramaScene } from '../drama-types.ts';
import type { StepBody } from '../server-steps.ts';
import { createDramaRunner } from './drama-runner.ts';

/**
 * For this episode, the fake server plans two people and four scenes. With "mix", the second scene is a moving clip.
 */
const EPISODE = {
  title: '탕자',
  style: 'cinema',
  mode: 'still',
  source: '/library/sermon.mp4',
  pieces: [{ start: 10, end: 32 }],
  segment: {
    seconds: 22,
    words: [{ text: '아버지가', start: 0, end: 1 }],
    sentences: [{ start: 0, end: 1, wordStart: 0, wordEnd: 0 }],
  },
};

const nameOf = (body: StepBody) =>
  'try' in body ? `${body.step}${'cast' in body ? body.cast : body.scene}.${body.try}` : body.step;
const refusal = (status: number, error: string): Reply => ({ status, json: { error } });

/** `fetchMs` is when a run looks for what it has ordered and nobody waits for. */
async function begin({ fetchMs = 600_000 } = {}) {
  const { standIn, client, session } = await clientAgainstStandIn();
  const server = standIn.churchDrama;
  const dir = testFolder();
  const world = {
    isSeen: false,
    builds: true,
    hasSound: true,
    scenes: [] as DramaScene[],
    films: 0,
    endLook: () => {},
    onBuild: () => {},
  };
  const events: DramaProgress[] = [];
  const patience = { firstMs: 1, longestMs: 1, attempts: 4 };
  const notify = vi.fn();
  const launch = () => {
    const runner = createDramaRunner({
      dir,
      client: () => client,
      account: () => session.token,
      patience,
      async build({ scenes }) {
        world.scenes = scenes;
        world.onBuild();
        return world.builds ? { ok: true, path: `film-${++world.films}` } : { ok: false };
      },
      keepSound: async () => world.hasSound,
      persist: async (path) => `/library/${path}`,
      windowSeen: () => world.isSeen,
      notify,
      onProgress: (event) => events.push(event),
      makeId: randomUUID,
      now: Date.now,
      countDown(ms, { signal, onTick } = {}) {
        if (signal?.aborted) return Promise.resolve(false);
        onTick?.(ms);
        return new Promise((end) => {
          world.endLook = () => end(true);
          signal?.addEventListener('abort', () => end(false));
        });
      },
      fetching: { firstMs: fetchMs, longestMs: fetchMs },
    });
    onTestFinished(runner.stopAll);
    return runner;
  };
  const runner = launch();
  const until = (isThere: () => unknown) => vi.waitUntil(isThere, { timeout: 90_000, interval: 5 });
  const ended = async () => {
    await until(() => !runner.isDriving());
    return (await runner.list())[0]!;
  };
  return {
    standIn,
    client,
    session,
    server,
    dir,
    world,
    events,
    patience,
    notify,
    launch,
    runner,
    until,
    ended,
    start: async (change = {}) =>
      ((await runner.start([{ ...EPISODE, ...change }])) as { runId: string }).runId,
    refuse(replies: Record<string, Reply>) {
      server.before = (body) => replies[nameOf(body)];
    },
    paid: () => server.ledger.map(nameOf).sort().join(' '),
    sentIds: (name: string) =>
      standIn
        .requests('POST /api/ai-create')
        .flatMap(({ json }) => (nameOf(json as StepBody) === name ? json.requestId : [])),
    drawn: () => world.scenes.map(({ image, clip, motion }) => `${basename(clip ?? image ?? '')} ${motion}`),
  };
}

const ALL_STILL = 'cast0.0 cast1.0 plan scene0.0 scene1.0 scene2.0 scene3.0';

test('one wrong episode refuses the start and writes nothing; a fifth is left out', async () => {
  const { runner, dir, refuse, ended } = await begin();
  const wrongs = [
    { segment: { ...EPISODE.segment, seconds: 19.4 } },
    { segment: { ...EPISODE.segment, words: [{ text: '말', start: 0, end: '1' }] } },
    { pieces: [{ start: 3, end: 3 }] },
    { style: 'oil' },
    { story: 'fable' },
  ];
  for (const wrong of wrongs)
    expect(await runner.start([EPISODE, { ...EPISODE, ...wrong }])).toEqual({ ok: false, reason: 'invalid' });
  expect(readdirSync(dir)).toEqual([]);

  refuse({ plan: refusal(422, 'not_story') });
  await runner.start([EPISODE, EPISODE, EPISODE, EPISODE, null]);
  expect(await ended()).toMatchObject({
    status: 'failed',
    items: Array(4).fill({ status: 'failed', why: 'not_story' }),
  });
});

test('failed pictures are absorbed: a portrait gets one more try, a scene borrows, a clip stays a picture', async () => {
  const { start, refuse, ended, server, drawn, notify, standIn } = await begin();
  const blocked = refusal(422, 'blocked');
  refuse({
    'cast0.0': blocked,
    'cast0.1': blocked,
    'cast1.0': refusal(502, 'upstream'),
    'scene1.0': blocked,
  });
  await start({ mode: 'mix' });
  expect(await ended()).toMatchObject({
    status: 'done',
    items: [{ video: '/library/film-1', fallbacks: [1] }],
  });
  expect(drawn()).toEqual([
    'scene-0-0.png in',
    'scene-0-0.png down',
    'scene-2-0.png up',
    'scene-3-0.png down',
  ]);
  // Scene 2 shows both people, but the first one has no portrait.
  const refs = server.ledger.flatMap((body) =>
    body.step === 'scene' ? `${body.scene}:${body.refs.length}` : [],
  );
  expect(refs.sort()).toEqual(['0:1', '2:0', '3:1']);
  expect(standIn.requests('PUT /ai-in/*')).toHaveLength(1);
  expect(notify.mock.calls).toEqual([['설교 드라마가 다 됐어요 · 탕자']]);
});

test('a scene ends without a picture when a gateway lost its request and the server never carried it out', async () => {
  const { start, server, ended } = await begin();
  const replies: Reply[] = [502, refusal(409, 'repeat')];
  server.before = (body) => (nameOf(body) === 'scene0.0' ? replies.shift() : undefined);
  await start();
  expect(await ended()).toMatchObject({ status: 'done', items: [{ fallbacks: [0] }] });
});

test.each([
  ['daily', refusal(429, 'daily'), 1, 2],
  ['unavailable', refusal(429, 'busy'), 4, 1],
  ['unavailable', { status: 202, json: {} }, 4, 1],
  ['unavailable', 'drop', 4, 1],
  ['unavailable', 500, 4, 1],
  ['unavailable', 502, 4, 1],
  ['auth', 401, 4, 1],
  ['off', refusal(503, 'off'), 1, 1],
  ['upstream', 402, 1, 1],
  ['consent', refusal(403, 'consent'), 1, 1],
  ['notfound', 404, 1, 1],
] as const)(
  'a run pauses with %s at %j, and only a closed id is replaced',
  async (stopReason, reply, sends, ids) => {
    const { start, refuse, ended, runner, paid, sentIds } = await begin();
    refuse({ 'scene0.0': reply });
    const runId = await start();
    expect(await ended()).toMatchObject({ status: 'paused', stopReason, items: [{ status: 'paused' }] });
    expect(sentIds('scene0.0')).toHaveLength(sends);
    expect(paid()).toBe('cast0.0 cast1.0 plan scene1.0');
    refuse({});
    await runner.resume(runId);
    expect(await ended()).toMatchObject({ status: 'done', stopReason: null });
    expect(new Set(sentIds('scene0.0')).size).toBe(ids);
    expect(paid()).toBe(ALL_STILL);
  },
);

test('each part whose id the server has closed gets a new one', async () => {
  const { start, refuse, ended, runner, sentIds } = await begin();
  const daily = refusal(429, 'daily');
  refuse({ 'scene0.0': daily, 'scene1.0': daily });
  const runId = await start();
  await ended();
  refuse({});
  await runner.resume(runId);
  await ended();
  expect(['scene0.0', 'scene1.0'].map((name) => new Set(sentIds(name)).size)).toEqual([2, 2]);
});

test('a stop ends the cast wait, and a queued run that was stopped pays for nothing until it is resumed', async () => {
  const { start, world, until, events, runner, ended, paid } = await begin();
  world.isSeen = true;
  const waiting = await start();
  await until(() => events.some((event) => 'castWait' in event));
  const queued = await start();
  runner.stop(queued);
  runner.stop(waiting);
  await ended();
  expect((await runner.list()).map(({ stopReason }) => stopReason)).toEqual(['canceled', 'canceled']);
  expect(paid()).toBe('cast0.0 cast1.0 plan');
  // Who has stopped it may not have liked the portraits.
  events.length = 0;
  await runner.resume(waiting);
  await until(() => events.some((event) => 'castWait' in event));
  expect(paid()).toBe('cast0.0 cast1.0 plan');
  runner.castOk(waiting);
  await ended();
  expect(paid()).toBe(ALL_STILL);
  expect(await runner.resume(waiting)).toEqual({ ok: false });
});

test('answers that are lost and then refused, a dropped download and a day in between cost nothing twice', async () => {
  const { now } = Date;
  let laterMs = 0;
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + laterMs);
  onTestFinished(() => clock.mockRestore());
  const { start, refuse, standIn, client, ended, runner, paid, drawn, session } = await begin();
  const replies: Record<string, Reply[]> = {
    plan: ['drop', refusal(429, 'limit')],
    clip: ['drop', 403, 404, refusal(503, 'off')],
  };
  refuse({ 'scene3.0': refusal(429, 'daily') });
  standIn.churchDrama.after = ({ step }) => {
    for (const reply of replies[step]?.splice(0) ?? []) standIn.fail('POST /api/ai-create', reply, 1);
  };
  const runId = await start({ mode: 'mix' });
  expect(await ended()).toMatchObject({ stopReason: 'limit' });
  await runner.resume(runId);
  expect(await ended()).toMatchObject({ stopReason: 'daily' });
  const uploads = () => standIn.requests('PUT /ai-in/*').length;
  const before = uploads();

  const { token } = session;
  session.token = 'somebody else';
  await runner.resume(runId);
  expect(await ended()).toMatchObject({ stopReason: 'account' });
  session.token = token;
  expect(await ended()).toMatchObject({ stopReason: 'canceled' });
  laterMs = 25 * 60 * 60_000;
  refuse({});
  const fetching = vi.spyOn(client, 'fetchResult');
  for (let run = 0; run < 2; run += 1) {
    fetching.mockResolvedValueOnce({ ok: false, reason: 'failed' });
    await runner.resume(runId);
    expect(await ended()).toMatchObject({ stopReason: 'unavailable' });
  }
  await runner.resume(runId);
  expect(await ended()).toMatchObject({ status: 'done', items: [{ fallbacks: [] }] });
  expect([paid(), drawn()[1]]).toEqual([
    `cast0.0 cast1.0 clip1.0 ${ALL_STILL.slice(16)}`,
    'clip-1-0.mp4 out',
  ]);
  expect(uploads()).toBeGreaterThan(before + 1);
});

test('a portrait that is redrawn during the look at the cast is in the scenes, however long it takes', async () => {
  const { start, world, until, events, runner, ended, server, refuse } = await begin();
  world.isSeen = true;
  const looks = () => events.filter((event) => 'castWait' in event).length;
  const runId = await start();
  await until(() => looks() === 1);
  // What the server refuses takes up no attempt.
  refuse({ 'cast0.1': refusal(429, 'daily') });
  expect(await runner.redraw(runId, 0, 'cast', 0)).toEqual({ ok: false, reason: 'daily' });
  let draw = () => {};
  const drawing = new Promise<undefined>((end) => (draw = () => end(undefined)));
  server.before = (body) => (nameOf(body) === 'cast0.1' ? drawing : undefined);
  const redrawn = runner.redraw(runId, 0, 'cast', 0);
  world.endLook();
  draw();
  expect(await redrawn).toMatchObject({ ok: true });
  await until(() => looks() === 2);
  // Nothing is drawn while the user is asked about a portrait.
  expect(runner.lookOn(runId, 0)).toBe(true);
  world.endLook();
  await until(() => looks() === 3);
  // Who presses a moment too late pays for nothing, since the scenes would have two faces.
  let late: unknown;
  server.before = (body) => {
    late ??= body.step === 'scene' && runner.redraw(runId, 0, 'cast', 0);
  };
  runner.castOk(runId);
  await ended();
  expect(await late).toEqual({ ok: false, reason: 'drawing' });
  const isFrom = (attempt: number) => {
    const portrait = server.ledger.find((body) => nameOf(body) === `cast0.${attempt}`)!;
    return { refs: [{ imageToken: `drama-${portrait.requestId}` }] };
  };
  expect(server.ledger.filter((body) => body.step === 'scene' && body.scene === 1)).toMatchObject([
    isFrom(1),
  ]);
});

test('the look at a cast neither waits for a redraw of another episode nor begins for another user', async () => {
  const { world, until, events, runner, ended, server, session } = await begin();
  const looks = () => events.filter((event) => 'castWait' in event).length;
  const { runId } = (await runner.start([EPISODE, EPISODE])) as { runId: string };
  server.before = () => {
    world.isSeen = world.films > 0;
  };
  await until(() => looks() === 1);
  await runner.stop(runId);
  const { token } = session;
  session.token = 'somebody else';
  await runner.resume(runId);
  expect([(await ended()).stopReason, looks()]).toEqual(['account', 1]);
  session.token = token;
  await runner.resume(runId);
  await until(() => looks() === 2);
  server.before = (body) => (nameOf(body) === 'scene0.1' ? new Promise(() => {}) : undefined);
  void runner.redraw(runId, 0, 'scene', 0);
  runner.castOk(runId);
  expect((await ended()).status).toBe('done');
});

test('a result that a full disk refused is still there after the resume', async () => {
  const { start, client, ended, runner, paid } = await begin();
  vi.spyOn(client, 'fetchResult').mockResolvedValueOnce({ ok: false, reason: 'space' });
  const runId = await start();
  expect(await ended()).toMatchObject({ stopReason: 'space' });
  await runner.resume(runId);
  await ended();
  expect(paid()).toBe(ALL_STILL);
});

test("a folder that can't be written isn't reported as the server's fault", async () => {
  const { start, server, dir, ended, runner, paid } = await begin();
  // A file where the episode's folder should be.
  server.before = (body) => {
    if ('try' in body) writeFileSync(join(dir, runId, '0'), '');
    return undefined;
  };
  const runId = await start();
  expect(await ended()).toMatchObject({ stopReason: 'files' });
  server.before = () => undefined;
  rmSync(join(dir, runId, '0'));
  await runner.resume(runId);
  await ended();
  expect(paid()).toBe(ALL_STILL);
});

test.each(['stopped', 'closed'])(
  'clips that the server has begun when the run was %s are fetched, and nothing else is ordered',
  async (how) => {
    const { start, standIn, runner, launch, until, paid } = await begin({ fetchMs: 1 });
    const mend = standIn.fail('GET /api/ai-create', 'stall');
    const runId = await start({ mode: 'video' });
    await until(() => standIn.requests('GET /api/ai-create').length === 3);
    if (how === 'stopped') runner.stop(runId);
    else runner.stopAll();
    await until(() => !runner.isDriving());
    mend();
    const before = paid();
    const later = how === 'stopped' ? runner : launch();
    await later.fetchClips();
    await later.idle();
    const { status, items } = (await later.list())[0]!;
    expect([status, items[0]!.clipFiles.filter(Boolean).length, paid()]).toEqual(['paused', 3, before]);
  },
);

test('what has no job yet waits for the user after a stop, who then gets it under the same id', async () => {
  const { start, server, runner, until, ended, paid, sentIds } = await begin({ fetchMs: 1 });
  server.after = ({ step }) => step === 'plan' && new Promise(() => {});
  const runId = await start();
  await until(() => paid() === 'plan');
  server.after = () => undefined;
  runner.stop(runId);
  await ended();
  await runner.idle();
  expect(sentIds('plan')).toHaveLength(1);
  await runner.resume(runId);
  expect([(await ended()).status, paid(), new Set(sentIds('plan')).size]).toEqual(['done', ALL_STILL, 1]);
});

test('a picture that was stopped before it was ordered isn’t ordered while the run is paused', async () => {
  const { start, client, runner, until, ended, paid } = await begin({ fetchMs: 1 });
  const upload = vi.spyOn(client, 'upload').mockImplementation(() => new Promise(() => {}));
  const runId = await start();
  await until(() => upload.mock.calls.length > 0);
  runner.stop(runId);
  await ended();
  upload.mockRestore();
  const before = paid();
  await runner.idle();
  expect(paid()).toBe(before);
  await runner.resume(runId);
  await ended();
  expect(paid()).toBe(ALL_STILL);
});

test('pictures that the server has only refused before the stop aren’t ordered while the run is paused', async () => {
  const { start, refuse, patience, events, runner, until, ended, paid } = await begin({ fetchMs: 1 });
  const busy = refusal(429, 'busy');
  refuse({ 'scene0.0': busy, 'scene1.0': busy });
  patience.firstMs = 60_000;
  const runId = await start();
  await until(() => events.filter(({ step }) => step === 'wait').length === 2);
  refuse({});
  runner.stop(runId);
  await ended();
  await runner.idle();
  expect(paid()).toBe('cast0.0 cast1.0 plan');
});

test('what the server has certainly not carried out is refused for good, also after the application was killed', async () => {
  const { start, server, refuse, patience, ended, runner, events, until, launch, sentIds, dir } =
    await begin();
  const replies = [refusal(429, 'busy')];
  server.before = () => replies.pop() ?? refusal(503, 'off');
  const runId = await start();
  expect([(await ended()).stopReason, sentIds('plan').length]).toEqual(['off', 2]);

  refuse({ plan: refusal(429, 'busy') });
  patience.firstMs = 60_000;
  events.length = 0;
  await runner.resume(runId);
  await until(() => events.some(({ step }) => step === 'wait'));
  const record = join(dir, runId, 'run.json');
  const left = readFileSync(record);
  runner.stopAll();
  await until(() => !runner.isDriving());
  writeFileSync(record, left);
  const next = launch();
  refuse({ plan: refusal(429, 'daily') });
  await next.resume(runId);
  await until(() => !next.isDriving());
  refuse({});
  await next.resume(runId);
  await until(() => !next.isDriving());
  expect([(await next.list())[0]!.status, new Set(sentIds('plan')).size]).toEqual(['done', 2]);
});

test('the next launch finds a cut run paused, even with a damaged record, sweeps its half files and keeps its sources', async () => {
  const { start, server, until, launch, dir, world } = await begin();
  server.after = ({ step }) => step === 'scene' && new Promise(() => {});
  const runId = await start();
  await until(() => server.ledger.filter(({ step }) => step === 'scene').length === 2);
  writeFileSync(join(dir, runId, '0', '.drama-1.2-3.part'), 'half');
  writeFileSync(join(dir, 'no-run-folder'), '');
  writeFileSync(join(dir, runId, 'run.json'), '');
  const next = launch();
  expect(await next.list()).toMatchObject([
    { status: 'paused', stopReason: 'closed', items: [{ status: 'paused' }] },
  ]);
  expect(readdirSync(join(dir, runId, '0')).sort()).toEqual(['cast-0-0.png', 'cast-1-0.png']);
  world.hasSound = false;
  expect(await next.usedSources()).toContain(EPISODE.source);
});

test('a run that was under way when the application ended orders nothing more until the user goes on with it', async () => {
  const { start, server, runner, launch, until, paid } = await begin({ fetchMs: 1 });
  let release = () => {};
  const held = new Promise<void>((done) => (release = done));
  server.after = ({ step }) => step === 'scene' && held;
  const runId = await start();
  await until(() => paid().includes('scene1.0'));
  runner.stopAll();
  await until(() => !runner.isDriving());
  release();
  const before = paid();
  const next = launch();
  await next.fetchClips();
  await next.idle();
  expect((await next.list())[0]).toMatchObject({ status: 'paused', stopReason: 'closed' });
  expect(paid()).toBe(before);
  await next.resume(runId);
  await until(() => !next.isDriving());
  expect([(await next.list())[0]!.status, paid()]).toEqual(['done', ALL_STILL]);
});

test('a run that was stopped while it waited for its turn stays stopped when the application ends', async () => {
  const { start, world, runner, launch, until, events } = await begin();
  world.isSeen = true;
  await start();
  await until(() => events.some((event) => 'castWait' in event));
  await runner.stop(await start());
  runner.stopAll();
  await until(() => !runner.isDriving());
  const listed = await launch().list();
  expect(listed.map(({ stopReason }) => stopReason).sort()).toEqual(['canceled', 'closed']);
});

test.each([
  ['scene', 1, 'clip1.1', 'cast0.0 cast1.0 clip1.0 clip1.1 plan scene0.0 scene1.0 scene1.1'],
  ['cast', 0, 'scene1.1', 'cast0.0 cast0.1 cast1.0 clip1.0 clip1.1 plan scene0.0 scene1.0 scene1.1'],
  ['scene', 1, 'scene1.1', 'cast0.0 cast1.0 clip1.0 clip1.1 plan scene0.0 scene1.0 scene1.1'],
])(
  'a redraw of %s %d that is cut off at %s reaches the video with the next press for that',
  async (what, at, cut, paidFor) => {
    const { start, ended, runner, launch, server, until, paid, drawn, world } = await begin({ fetchMs: 1 });
    const runId = await start({ mode: 'mix' });
    await ended();
    let release = () => {};
    const held = new Promise<void>((done) => (release = done));
    server.after = (body) => nameOf(body) === cut && held;
    void runner.redraw(runId, 0, what, at, '밤에');
    await until(() => paid().includes(cut));
    runner.stopAll();
    await runner.idle();
    release();
    const next = launch();
    await next.fetchClips();
    await next.idle();
    expect([(await next.list())[0]!.items[0]!.rebuild, world.films]).toEqual([true, 1]);
    expect(await next.rebuild(runId, 0)).toMatchObject({ ok: true });
    expect(drawn()[1]).toBe('clip-1-1.mp4 out');
    expect(paid()).toContain(paidFor);
    expect(paid().split(' ').length).toBe(new Set(paid().split(' ')).size);
  },
);

test('a scene shows again what it showed before its redraws, and nothing is ordered for that', async () => {
  const { start, ended, runner, drawn, paid } = await begin();
  const runId = await start({ mode: 'mix' });
  await ended();
  expect(await runner.rebuild(runId, 0, 1)).toEqual({ ok: false, reason: 'invalid' });
  await runner.redraw(runId, 0, 'scene', 1, '밤에');
  const takeBack = async () => {
    expect((await runner.list())[0]!.items[0]).toMatchObject({ earlier: [1], rebuild: false });
    const before = paid();
    expect(await runner.rebuild(runId, 0, 1)).toMatchObject({ ok: true });
    expect(paid()).toBe(before);
    return drawn()[1];
  };
  expect([await takeBack(), await takeBack(), await takeBack()]).toEqual(
    [0, 1, 0].map((attempt) => `clip-1-${attempt}.mp4 out`),
  );
  // No more clips can be made of this scene.
  await runner.redraw(runId, 0, 'scene', 1, '낮에');
  expect(drawn()[1]).toBe('scene-1-2.png out');
  expect(await takeBack()).toBe('clip-1-1.mp4 out');
});

test('a redraw that the server has refused takes up no attempt, and the next one is made as it is wished then', async () => {
  const { start, ended, runner, refuse, server, drawn } = await begin();
  const runId = await start({ mode: 'mix' });
  await ended();
  const daily = refusal(429, 'daily');
  refuse({ 'clip1.1': daily, 'scene1.1': daily });
  for (const what of ['clip', 'scene'])
    expect(await runner.redraw(runId, 0, what, 1, '낮에')).toEqual({ ok: false, reason: 'daily' });
  refuse({ 'clip1.1': daily });
  expect(await runner.redraw(runId, 0, 'scene', 1, '밤에')).toEqual({ ok: false, reason: 'daily' });
  expect(server.ledger.at(-1)).toMatchObject({ step: 'scene', try: 1, note: '밤에' });
  refuse({});
  expect(await runner.redraw(runId, 0, 'clip', 1, '비 오는 날')).toMatchObject({ ok: true });
  expect(server.ledger.at(-1)).toMatchObject({ step: 'clip', try: 1, note: '비 오는 날' });
  expect(drawn()[1]).toBe('clip-1-1.mp4 out');
});

test('a redraw that a full disk has delayed is not put before a later one', async () => {
  const { start, ended, runner, client, server } = await begin();
  const runId = await start({ mode: 'mix' });
  await ended();
  vi.spyOn(client, 'fetchResult').mockResolvedValueOnce({ ok: false, reason: 'space' });
  expect(await runner.redraw(runId, 0, 'scene', 1, '밤에')).toEqual({ ok: false, reason: 'space' });
  expect(await runner.redraw(runId, 0, 'scene', 1, '낮에')).toMatchObject({ ok: true });
  expect(server.ledger.at(-1)).toMatchObject({ step: 'clip', note: '낮에' });
});

test('a redraw whose end can’t be written is completed by the next press, and not ordered again', async () => {
  const { start, ended, runner, dir, world, paid } = await begin();
  const runId = await start({ mode: 'mix' });
  await ended();
  const record = join(dir, runId, 'run.json');
  world.onBuild = () => {
    rmSync(record);
    mkdirSync(record);
  };
  expect(await runner.redraw(runId, 0, 'scene', 1, '밤에')).toMatchObject({ ok: false });
  rmdirSync(record);
  world.onBuild = () => {};
  const before = paid();
  expect(await runner.redraw(runId, 0, 'scene', 1, '밤에')).toMatchObject({ ok: true });
  expect(paid()).toBe(before);
});

test.each(['rebuild', 'redraw'] as const)(
  'a redraw that a stop of the run has cut off gets into the video with the next %s',
  async (next) => {
    const { runner, server, until, ended, paid, world, drawn } = await begin({ fetchMs: 1 });
    const never = new Promise<undefined>(() => {});
    server.before = ({ step }) => (step === 'cast' && world.films > 0 ? never : undefined);
    const started = await runner.start([{ ...EPISODE, mode: 'mix' }, EPISODE]);
    const { runId } = started as { runId: string };
    await until(() => world.films === 1);
    server.after = (body) => nameOf(body) === 'scene1.1' && never;
    const redrawn = runner.redraw(runId, 0, 'scene', 1, '밤에');
    await until(() => paid().includes('scene1.1'));
    server.before = () => undefined;
    server.after = () => undefined;
    runner.stop(runId);
    expect(await redrawn).toEqual({ ok: false, reason: 'canceled' });
    await ended();
    await runner.idle();
    expect((await ended()).items[0]!.rebuild).toBe(true);
    expect(paid()).not.toContain('clip1.1');
    // A clip that is redrawn now is made from the new picture, so it needn't be made again because of it.
    await (next === 'rebuild' ? runner.rebuild(runId, 0) : runner.redraw(runId, 0, 'clip', 1));
    expect([world.films, drawn()[1]]).toEqual([2, 'clip-1-1.mp4 out']);
  },
);

test('nothing is ordered for a film whose sermon is gone, and a sermon stays until the drama has its own sound', async () => {
  const { start, ended, runner, world, paid } = await begin();
  world.hasSound = false;
  const runId = await start();
  expect(await ended()).toMatchObject({ status: 'paused', stopReason: 'source' });
  expect(paid()).toBe('');
  world.hasSound = true;
  await runner.resume(runId);
  expect((await ended()).status).toBe('done');
  await runner.made(runId, 0, 'project');

  world.hasSound = false;
  expect(await runner.usedSources()).toEqual([EPISODE.source, '/library/film-1']);
  for (const what of ['cast', 'scene'])
    expect(await runner.redraw(runId, 0, what, 0)).toEqual({ ok: false, reason: 'source' });
  expect(paid()).toBe(ALL_STILL);
});

test('a deleted project gives the words back to its episode', async () => {
  const { start, ended, runner } = await begin();
  const runId = await start();
  await ended();
  await runner.made(runId, 0, 'project');
  const words = [{ index: 0, text: '아버지께서', start: 0, end: 1, p: 1 }];
  const sentences = [{ index: 0, text: '아버지께서', start: 0, end: 1, wordStart: 0, wordEnd: 0 }];
  const project = { ...sampleProject, transcript: { language: 'ko', words, sentences } };
  await runner.projectRemoved({ id: 'another', project });
  expect(await runner.material(runId, 0)).toMatchObject({ words: [] });
  await runner.projectRemoved({ id: 'project', project });
  expect(await runner.material(runId, 0)).toMatchObject({ words, sentences, seconds: 22 });
});

test('a redraw reaches the video; a failed assembly keeps the old one until a rebuild', async () => {
  const { start, ended, runner, world, drawn, refuse, server, dir, paid } = await begin();
  world.builds = false;
  const runId = await start({ mode: 'mix' });
  expect(await ended()).toMatchObject({ status: 'failed', items: [{ status: 'build-failed' }] });
  const before = paid();
  world.builds = true;
  await runner.resume(runId);
  await ended();
  expect(paid()).toBe(before);
  expect(drawn()[1]).toBe('clip-1-0.mp4 out');

  // An earlier stop doesn't block a new redraw. The clip of scene 1 fails, so its old clip must be removed.
  runner.stop(runId);
  refuse({ 'clip1.1': refusal(422, 'blocked'), 'scene2.1': refusal(422, 'blocked') });
  expect(await runner.redraw(runId, 0, 'cast', 0)).toMatchObject({ ok: true, video: '/library/film-2' });
  expect(drawn().slice(1, 3)).toEqual(['scene-1-1.png out', 'scene-2-0.png up']);
  expect((await ended()).items[0]!.usedUp).toEqual({ scene: [], clip: [1] });
  expect(await runner.redraw(runId, 0, 'clip', 1)).toEqual({ ok: false, reason: 'cap' });
  expect(await runner.redraw(runId, 0, 'clip', 0)).toEqual({ ok: false, reason: 'invalid' });

  // The page noted the project's video while the next one was being made.
  await runner.made(runId, 0, 'project', '/library/film-1');
  expect(await runner.usedSources()).toContain('/library/film-2');
  expect((await ended()).items[0]!.isProjectOld).toBe(true);
  await runner.made(runId, 0, 'project');
  expect(await runner.usedSources()).toEqual([]);
  expect(readFileSync(join(dir, runId, 'run.json'), 'utf8')).not.toContain('아버지가"');

  // A redraw that didn't reach the server doesn't count as an attempt.
  refuse({ 'scene0.1': 'drop' });
  expect(await runner.redraw(runId, 0, 'scene', 0, '밤에')).toEqual({ ok: false, reason: 'unavailable' });
  refuse({});
  world.builds = false;
  expect(await runner.redraw(runId, 0, 'scene', 0, ' 밤에\n')).toEqual({ ok: false, reason: 'build' });
  expect(server.ledger.at(-1)).toMatchObject({ scene: 0, try: 1, note: '밤에' });
  expect((await ended()).items[0]).toMatchObject({ status: 'done', video: '/library/film-2', rebuild: true });
  world.builds = true;
  expect(await runner.rebuild(runId, 0)).toEqual({ ok: true, video: '/library/film-3' });
  expect(drawn()[0]).toBe('scene-0-1.png in');
  expect(await runner.usedSources()).toContain('/library/film-3');
});
