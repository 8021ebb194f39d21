import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import { clientAgainstStandIn, inStore, testFolder } from '../../../test/fixtures/ai-client.ts';
import type { Reply } from '../../../test/fixtures/stand-in/family.ts';
import { createAiMadeStore } from '../made/made-store.ts';
import { planDubTrack } from './dub-track.ts';
import { createSpokenVoices } from './spoken-voices.ts';
import { createVoiceHandler } from './voice-handler.ts';

const OWN = '0a1b2c3d-0000-4000-8000-00000000000f';
const secondsOf = (path: string) =>
  Number(
    execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', path]),
  );

async function setUp() {
  const against = await clientAgainstStandIn();
  const dir = testFolder();
  const [source, ttsDir] = [join(dir, 'source.wav'), join(dir, 'tts')];
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=80:r=8000', source]);
  const made = createAiMadeStore(join(dir, 'made.json'));
  const start = ({ client, ledger }: ReturnType<typeof against.restart>) =>
    createVoiceHandler({
      client,
      ledger,
      made,
      spoken: createSpokenVoices(join(dir, 'spoken.json'), () => against.session.token),
      said: createSpokenVoices(join(dir, 'said.json'), () => against.session.token),
      ffmpeg: (args) => runProcess('ffmpeg', args),
      soundStart: async () => 0,
      ttsDir,
      tmpDir: () => against.temp,
      projectSource: async (id) => (id === 'project' && existsSync(source) ? source : null),
    });
  const voice = start(against);
  const sound = async (body: Record<string, unknown>) => (await voice(body)) as { path: string };
  return {
    ...against,
    voice,
    sound,
    made,
    source,
    ttsDir,
    /** The handler of the application's next run. */
    restart: () => start(against.restart()),
  };
}

test('a line is hurried a little, then cut, and the last one plays whole', () => {
  const lines = [3.4, 0, 1.9].map((start) => ({ start, seconds: 2 }));
  expect(planDubTrack(lines, 4)).toMatchObject({
    items: [
      { at: 0, tempo: 1.053, keep: 1.9 },
      { at: 1.9, tempo: 1.1, keep: 1.5 },
      { at: 3.4, tempo: 1, keep: 2 },
    ],
    trimmed: 1,
  });
});

const LINES = [0, 0.5, 4].map((start) => ({ start, end: start + 0.5, text: 'hi' }));
/** After a lost answer, no refusal says anything about the result. */
const REFUSALS: [Reply, string][] = [
  [401, 'auth'],
  [{ status: 503, json: { error: 'off' } }, 'off'],
  [404, 'notfound'],
];
const SOUNDS: Record<string, unknown>[] = [
  { step: 'speak', text: '안녕', voiceId: OWN },
  { step: 'change', voiceId: 'e1', spans: [{ start: 0, end: 3 }], projectId: 'project' },
  { step: 'dub', clipSeconds: 4.5, voiceId: 'v-0123456789', lang: 'en', lines: LINES },
];

test.each(SOUNDS)('$step is ordered once, whatever happens until it is stored', async (asked) => {
  const { voice, restart, standIn, made, ttsDir, leftInTemp } = await setUp();
  const onlyOpen = { ...asked, onlyOpen: true };
  expect([await voice(onlyOpen), standIn.requests()]).toEqual([{ ok: false, reason: 'gone' }, []]);
  // The download fails as long as it is tried, then the answer is lost, and then the server refuses.
  standIn.fail('GET /results/*', 500, 4);
  expect(await voice(asked)).toEqual({ ok: false, reason: 'late' });
  for (const [reply, reason] of [['drop', 'late'], ...REFUSALS] as const) {
    standIn.fail('POST /api/ai-create', reply, 1);
    expect(await voice(asked)).toMatchObject({ ok: false, reason });
  }
  // A file where the folder should be fails like a full disk.
  const later = restart();
  writeFileSync(ttsDir, '');
  expect(await later(asked)).toEqual({ ok: false, reason: 'add-failed' });
  expect(standIn.aiCreate.acked).toEqual([]);
  rmSync(ttsDir);
  const { path } = (await later(onlyOpen)) as { path: string };
  expect(await made.read()).toHaveProperty([path]);
  const ids = standIn.requests('POST /api/ai-create').flatMap(({ json }) => json.requestId ?? []);
  expect([new Set(ids).size, standIn.aiCreate.acked]).toEqual([1, [ids[0]]]);
  expect(leftInTemp()).toEqual([]);
});

test.each(SOUNDS)(
  '$step is paid for again only for another one, or when its sound is gone',
  async (asked) => {
    const { sound, restart, session, standIn, ttsDir } = await setUp();
    const orders = () => standIn.requests('POST /api/ai-create').filter(({ json }) => json.requestId).length;
    const first = await sound(asked);
    const later = restart();
    expect([await later(asked), await later({ ...asked, onlyOpen: true }), orders()]).toEqual([
      first,
      first,
      1,
    ]);

    const another = (await later({ ...asked, besides: first.path })) as typeof first;
    expect(another.path).not.toBe(first.path);
    expect([await later(asked), await later({ ...asked, besides: first.path }), orders()]).toEqual([
      another,
      another,
      2,
    ]);
    rmSync(ttsDir, { recursive: true });
    await later(asked);
    expect(orders()).toBe(3);
    session.token = 'other';
    expect(await later(asked)).toMatchObject({ ok: false, reason: 'auth' });
  },
);

test('a voice whose file is broken on the server ends its order, so that the next press makes another one', async () => {
  const { voice, sound, standIn } = await setUp();
  standIn.fail('GET /results/*', { body: 'no sound at all', headers: { 'content-type': 'audio/mpeg' } }, 1);
  expect(await voice(SOUNDS[0]!)).toEqual({ ok: false, reason: 'unusable' });
  expect(await voice({ ...SOUNDS[0]!, onlyOpen: true })).toEqual({ ok: false, reason: 'gone' });
  expect(await sound(SOUNDS[0]!)).toMatchObject({ ok: true });
  const ids = standIn.requests('POST /api/ai-create').flatMap(({ json }) => json.requestId ?? []);
  expect(new Set(ids).size).toBe(2);
});

test('a consent gives one voice, also after a lost answer, a restart and another recording', async () => {
  const { voice, restart, standIn, source, leftInTemp } = await setUp();
  const sampleBase64 = readFileSync(source, 'base64');
  const create = { step: 'create', consentTicket: 'ticket', seconds: 80, mime: 'audio/wav', sampleBase64 };
  for (const [change, reason] of [
    [{ consentTicket: '' }, 'consent'],
    [{ seconds: 29 }, 'invalid'],
    [{ sampleBase64: 'a=b' }, 'invalid'],
    [{ sampleBase64: 'AAAA' }, 'failed'],
    [{ step: 'constructor' }, 'invalid'],
  ] as const)
    expect(await voice({ ...create, ...change })).toEqual({ ok: false, reason });
  expect(standIn.requests()).toEqual([]);

  for (const [reply, reason] of [['drop', 'unavailable'], ...REFUSALS] as const) {
    standIn.fail('/api/ai-voice', reply, 1);
    expect(await voice(create)).toMatchObject({ ok: false, reason });
  }
  const own = { id: OWN, createdAt: new Date().toISOString() };
  standIn.aiCreate.voices.push({ id: 'older', createdAt: '2020-01-01' }, own);
  // To an id that it knows, the server answers without the voice. The list of voices may be lost, too.
  standIn.fail('/api/ai-voice', 200, 1);
  standIn.fail('/api/ai-voice', 'drop', 1);
  expect(await voice(create)).toEqual({ ok: false, reason: 'retry' });
  standIn.fail('/api/ai-voice', 200, 1);
  const other = readFileSync(source).subarray(0, -16_000).toString('base64');
  expect(await restart()({ ...create, sampleBase64: other })).toEqual({
    ok: true,
    answer: { step: 'create', voice: own },
  });
  const asked = standIn.requests('/api/ai-voice').map(({ json }) => json);
  expect(new Set(asked.flatMap(({ requestId }) => requestId ?? [])).size).toBe(1);
  expect(asked.at(-1)).toEqual({ step: 'list' });
  expect(leftInTemp()).toEqual([]);
});

test('a change takes the first minute and follows the speed of the clip', async () => {
  const { voice, sound, standIn, leftInTemp } = await setUp();
  const spans = [
    { start: 0, end: 40 },
    { start: 45, end: 75 },
  ];
  const change = { step: 'change', voiceId: 'e1', spans, projectId: 'project', speed: 3 };
  expect(await voice({ ...change, projectId: 'gone' })).toEqual({ ok: false, reason: 'invalid' });
  // The page is reloaded while the speech is still being sent.
  const [changed, fetched] = await Promise.all([sound(change), voice({ ...change, onlyOpen: true })]);
  expect(changed).toMatchObject({ cut: true });
  expect(fetched).toEqual(changed);
  expect(secondsOf(changed.path)).toBeCloseTo(20, 0);
  // The uploaded sound has 128 kbit per second, which is 16,000 bytes.
  expect(standIn.requests('PUT /*')[0]!.bytes.length / 16_000).toBeCloseTo(60, 0);
  expect(leftInTemp()).toEqual([]);
});

test('a changed voice whose answer was lost is still fetched when its video was away for a while', async () => {
  const { voice, sound, standIn, source } = await setUp();
  const change = { step: 'change', voiceId: 'e1', spans: [{ start: 0, end: 2 }], projectId: 'project' };
  standIn.fail('GET /results/*', 500, 4);
  await voice(change);
  renameSync(source, `${source}.away`);
  expect(await voice({ ...change, onlyOpen: true })).toEqual({ ok: false, reason: 'failed' });
  renameSync(`${source}.away`, source);
  expect(await sound({ ...change, onlyOpen: true })).toMatchObject({ ok: true });
});

test('each changed voice gets its own copy of the speech, also when its order is repeated', async () => {
  const { voice, standIn } = await setUp();
  const press = (voiceId: string) =>
    voice({ step: 'change', voiceId, spans: [{ start: 0, end: 2 }], projectId: 'project' });
  await press('e1');
  standIn.fail('GET /results/*', 500, 4);
  expect(await press('e2')).toMatchObject({ ok: false });
  expect(await press('e2')).toMatchObject({ ok: true });
  const orders = standIn.requests('POST /api/ai-create').filter(({ json }) => json.audio);
  const told = new Set(orders.map(({ json }) => `${json.requestId} ${json.audio}`));
  expect([orders.length, told.size, standIn.requests('PUT /*').length]).toEqual([3, 2, 2]);
});

test('a dub is one track with each line in its place, also when the server only names their list', async () => {
  const { voice, sound, restart, standIn, leftInTemp } = await setUp();
  const dub = { ...SOUNDS[2]!, lines: LINES.map((line) => ({ ...line, text: `at ${line.start}` })) };
  const dubbed = await sound(dub);
  // Each line lasts a second, and the second one begins after half of that.
  const heard = [
    { from: 0, seconds: 0.5 },
    { from: 0.5, seconds: 1 },
    { from: 4, seconds: 1 },
  ];
  expect(dubbed).toMatchObject({ trimmed: 1, heard });
  expect(await restart()(dub)).toEqual(dubbed);
  expect(secondsOf(dubbed.path)).toBeCloseTo(5, 0);

  // The server has left out the first two lines.
  const listed = { lines: [{ start: 4, end: 4.5, seconds: 5, url: inStore('results/line') }] };
  standIn.aiCreate.files
    .set('/results/list', Buffer.from(JSON.stringify(listed)))
    .set('/results/line', readFileSync(dubbed.path));
  standIn.fail('/api/ai-create', { json: { jobId: 'j', status: 'done' } }, 1);
  standIn.fail('/api/ai-create', { json: { jobId: 'j', status: 'done', url: inStore('results/list') } }, 1);
  const french = { ...dub, lang: 'fr' };
  expect(await voice(french)).toEqual({ ok: false, reason: 'retry' });
  expect(secondsOf((await sound(french)).path)).toBeCloseTo(9, 0);

  // The server may take longer than one request lasts.
  const made = { jobId: 'slow', status: 'done', lines: listed.lines };
  standIn.aiCreate.jobs.set('slow', Promise.resolve(made));
  standIn.fail('POST /api/ai-create', { status: 202, json: { jobId: 'slow', status: 'running' } }, 1);
  expect(secondsOf((await sound({ ...dub, lang: 'de' })).path)).toBeCloseTo(9, 0);
  expect(leftInTemp()).toEqual([]);
});

/** The texts of each dub that was paid for, however often it was asked for. */
function paidDubs(standIn: Awaited<ReturnType<typeof setUp>>['standIn']): string[] {
  const asked = standIn.requests('POST /api/ai-create').filter(({ json }) => json.dub);
  const textsOf = (dub: unknown) => (dub as { lines: { text: string }[] }).lines.map(({ text }) => text);
  return [...new Map(asked.map(({ json }) => [json.requestId, textsOf(json.dub).join('')])).values()];
}
const dubOf = (texts: string, later = 0) => ({
  ...SOUNDS[2]!,
  clipSeconds: 9,
  lines: [...texts].map((text, at) => ({ start: at * 3 + later, end: at * 3 + later + 1, text })),
});

test('a dub orders only the lines that its voice has not said yet, unless another one is wanted', async () => {
  const { sound, restart, standIn } = await setUp();
  await sound(dubOf('abc'));
  const corrected = await sound(dubOf('axc'));
  const later = restart();
  const moved = (await later(dubOf('cx', 0.5))) as typeof corrected;
  expect(secondsOf(moved.path)).toBeCloseTo(4.5, 0);
  expect(paidDubs(standIn)).toEqual(['abc', 'x']);
  await later({ ...dubOf('axc'), besides: corrected.path });
  await later({ ...dubOf('abc'), lang: 'fr' });
  expect(paidDubs(standIn)).toEqual(['abc', 'x', 'axc', 'abc']);
});

test('a dub takes the lines that were lost on their way to an earlier one, which still arrives', async () => {
  const { voice, sound, restart, standIn } = await setUp();
  standIn.fail('GET /results/*', 500, 4);
  expect(await voice(dubOf('abc'))).toMatchObject({ ok: false });
  const later = restart();
  expect(await later(dubOf('axc'))).toMatchObject({ ok: true });
  expect(await later({ ...dubOf('abc'), onlyOpen: true })).toMatchObject({ ok: true });
  // A corrected one is asked for while the first is still being made.
  const first = sound(dubOf('def'));
  await vi.waitFor(() => expect(paidDubs(standIn)).toContain('def'));
  expect(await Promise.all([first, sound(dubOf('dyf'))])).toMatchObject([{ ok: true }, { ok: true }]);
  expect(paidDubs(standIn)).toEqual(['abc', 'x', 'def', 'y']);
  expect(new Set(standIn.aiCreate.acked).size).toBe(4);
});

test('a changed voice is known by the sound of its film, whose picture may be another one', async () => {
  const { sound, restart, standIn, source } = await setUp();
  const showing = (colour: string) => {
    const film = `${source}.${colour}.mkv`;
    const inputs = ['-f', 'lavfi', '-i', `color=${colour}:s=64x64:r=1:d=80`, '-i', source];
    execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-c:a', 'copy', film]);
    renameSync(film, source);
  };
  const change = (end: number) => ({ ...SOUNDS[1]!, spans: [{ start: 0, end }] });
  showing('red');
  const first = await sound(change(20));
  showing('blue');
  expect(await restart()(change(20))).toEqual(first);
  // With another cut, the voice says all of it anew, so that it sounds as one.
  await sound(change(25));
  const ordered = standIn.requests('POST /api/ai-create').flatMap(({ json }) => json.seconds ?? []);
  expect(ordered).toEqual([20, 25]);
});
