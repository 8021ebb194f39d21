import { mkdirSync, readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import * as files from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { fillTo } from '#geometry/aspects.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import { isPosix } from '../../../test/posix.ts';
import { EMPTY_SEED, makeCapcutProject } from '../testing/capcut-project.ts';
import { channelRig } from '../testing/channel-rig.ts';
import { type CapcutServices, registerCapcutChannels } from './capcut-channels.ts';
import { buildCapcutDraft, cropBoxFromFill, type DraftInput } from './capcut-draft.ts';
import { draftsRootCandidates } from './capcut-projects.ts';
import { type DraftsStore, isCapcutRunning } from './capcut-store.ts';

const FULL_HD = { width: 1920, height: 1080 };
const INPUT: DraftInput = {
  aspect: '9:16',
  sourcePath: '/v/a.mp4',
  sourceWidth: 1920,
  sourceHeight: 1080,
  sourceDurationS: 60,
  fps: 30 / 1.001,
  cuts: [
    { start: 1, end: 2, crop: null },
    { start: 10, end: 12, rate: 2, crop: null },
  ],
  speed: 1,
  captions: [
    { start: 0, end: 9, text: '안녕😀' },
    { start: 3, end: 4, text: '늦음' },
    { start: 0, end: 1, text: ' ' },
  ],
  title: { start: 0, end: Number.POSITIVE_INFINITY, text: '제목' },
};

test('a draft keeps its seed and lays cuts and texts end to end', () => {
  const seed = structuredClone(EMPTY_SEED);
  const { content, counts, metaPatch } = buildCapcutDraft(seed, INPUT);
  const draft = JSON.parse(content);
  expect(seed).toEqual(EMPTY_SEED);
  expect([counts, metaPatch]).toEqual([{ cuts: 2, captions: 1, title: 1 }, { tm_duration: 2_002_000 }]);
  const whole = { target_timerange: { start: 0, duration: 2_002_000 } };
  const sped = {
    source_timerange: { start: 10_010_000, duration: 2_002_000 },
    target_timerange: { start: 1_001_000, duration: 1_001_000 },
    speed: 2,
    is_tone_modify: false,
    extra_material_refs: [draft.materials.speeds[1].id],
  };
  expect(draft).toMatchObject({
    unknown: 1,
    materials: { audios: [{ id: 'kept' }], speeds: [{ speed: 1 }, { speed: 2 }] },
    canvas_config: { width: 1080, height: 1920, background: null },
    tracks: [
      { id: 'V', name: 'kept', segments: [{ speed: 1 }, sped] },
      { segments: [whole] },
      { segments: [whole] },
    ],
  });
  expect(JSON.parse(draft.materials.texts[0].content).styles[0].range).toEqual([0, 4]);
});

test.each([
  [null, 3.1605, 0, 0],
  [{ zoom: 1, alignX: 0, alignY: 50 }, 3.1605, 2.1605, 0],
  [{ zoom: 2, alignX: 50, alignY: 0 }, 6.321, 0, -1],
])("the film's crop %j becomes a scale and a place", (framing, scale, x, y) => {
  const crop = cropBoxFromFill(fillTo(1080, 1920, framing), FULL_HD);
  const draft = buildCapcutDraft(EMPTY_SEED, { ...INPUT, cuts: [{ start: 1, end: 2, crop }] });
  const { clip } = JSON.parse(draft.content).tracks[0].segments[0];
  expect([clip.scale.x, clip.transform.x, clip.transform.y]).toEqual(
    [scale, x, y].map((each) => expect.closeTo(each, 3)),
  );
});

const exits = (code: unknown) => () => Promise.reject({ code });

test.each([
  ['darwin', async () => '12', true],
  ['darwin', exits(1), false],
  ['darwin', exits('ENOENT'), true],
  ['win32', async () => '"capcut.EXE","12"', true],
  ['win32', async () => 'INFO: none', false],
  ['win32', exits(1), true],
])('on %s CapCut counts as running unless the list says otherwise (%#)', async (platform, run, running) => {
  expect(await isCapcutRunning({ files, platform, run })).toBe(running);
});

test("the remembered folder comes before the system's, and a forced one stands alone", () => {
  const places = { platform: 'win32', home: '', localAppData: 'C:\\L', env: {} };
  expect(draftsRootCandidates(places, 'D:\\mine')).toEqual([
    'D:\\mine',
    'C:\\L\\CapCut\\User Data\\Projects\\com.lveditor.draft',
  ]);
  expect(draftsRootCandidates({ ...places, env: { QX_CAPCUT_DRAFTS_DIR: ' /x ' } }, 'D:\\mine')).toEqual([
    '/x',
  ]);
});

function capcutRig(store: Partial<DraftsStore> = {}, duringBuild = () => {}) {
  const rig = channelRig();
  const [root, videoPath] = [join(rig.dir, 'drafts'), join(rig.dir, 'a.mp4')];
  mkdirSync(root);
  writeFileSync(videoPath, 'video');
  const services: Partial<CapcutServices> = {
    store: { files, platform: 'darwin', run: exits(1), ...store },
    places: { platform: 'linux', home: '', localAppData: '', env: {} },
    capcutRootFile: join(rig.dir, 'capcut-root.json'),
    os: { openDialog: async () => ({ canceled: false, filePaths: [root] }), showItem: () => {} },
    smokeOutputDir: null,
    productName: '앱',
    async createShortsRenderPlan({ candidate }) {
      duringBuild();
      const segments = (candidate?.segments ?? [{}]).map((cut) => ({
        ...cut,
        startSeconds: 1,
        endSeconds: 2,
      }));
      return { videoPath, playbackSpeed: 1, segments } as RenderPlan;
    },
    probeStreams: async () => ({ streams: [{ codec_type: 'video', ...FULL_HD, tags: { rotate: 90 } }] }),
    computeCaptionRows: () => Promise.reject(new Error()),
    sideDir: async () => join(rig.dir, 'side'),
  };
  registerCapcutChannels(rig.frame, services as CapcutServices);
  const payload = { videoPath, layout: 'top-gradient', title: { mode: 'fixed', line1: '제목' } };
  const send = (folder: string) => rig.ask('export-capcut', { payload, folder });
  const fill = async (folder = 'p') => {
    await rig.ask('capcut:projects', { pick: true });
    return send(folder);
  };
  return { ...rig, root, videoPath, send, fill };
}

const textsOf = (paths: string[]) => paths.map((path) => readFileSync(path, 'utf8'));
const namesIn = (dir: string) => readdirSync(dir, { recursive: true }).join();

test.each([false, true])('an empty project is filled, with backups (timelines: %s)', async (timelines) => {
  const { root, ask, send } = capcutRig();
  expect(await ask('capcut:projects')).toEqual({ root: null, running: false, projects: [] });
  const paths = makeCapcutProject(root, 'p', { timelines });
  makeCapcutProject(root, 'later', { modified: 1.8e9 });
  makeCapcutProject(root, '.recycle_bin');
  const before = textsOf(paths);
  writeFileSync(`${paths[0]}.bak`, 'older');
  expect((await ask('capcut:projects', { pick: true })).projects).toMatchObject([
    { folder: 'later', modifiedAt: 1.8e12 },
    { folder: 'p', modifiedAt: 1.7e12, layout: timelines ? 'timelines' : 'root' },
  ]);

  const [filled, refused] = await Promise.all([send('p'), send('later')]);
  expect(refused).toEqual({ ok: false, way: 'draft', reason: 'failed' });
  expect(filled).toMatchObject({
    version: '6.1.0',
    counts: { cuts: 1, captions: 0, title: 1 },
    leftOut: ['frame'],
  });
  const [body, copy, meta] = textsOf(paths).map((text) => JSON.parse(text));
  expect(copy).toEqual(body);
  // The phone's video is upright and fills the canvas without a crop.
  expect(body.tracks[0].segments[0].clip.scale.x).toBeCloseTo(1);
  expect(meta).toMatchObject({ draft_name: 'p', tm_duration: 1_000_000 });
  expect(textsOf(paths.map((path, place) => `${path}.bak${place ? '' : '-2'}`))).toEqual(before);
  expect(await ask('capcut:show', filled.readmePath)).toMatchObject({ opened: true });
  expect(await ask('capcut:show', paths[0])).toEqual({ opened: false });
});

test('whichever write fails, every file is as it was; at each write all of them are whole', async () => {
  for (let failing = 1; failing <= 10; failing += 1) {
    let writes = 0;
    const torn: string[] = [];
    const watched =
      <Args extends unknown[]>(write: (...args: Args) => Promise<void>) =>
      async (...args: Args) => {
        // Checks what would remain if the program were killed at this moment.
        for (const [place, text] of textsOf(paths).entries())
          if (
            text !== before[place] &&
            !(text.endsWith('}') && textsOf([`${paths[place]}.bak`])[0] === before[place])
          )
            torn.push(text);
        if (++writes === failing) throw Object.assign(new Error('full'), { code: 'ENOSPC' });
        return write(...args);
      };
    const { root, fill } = capcutRig({
      files: {
        rm: files.rm,
        copyFile: watched(files.copyFile),
        writeFile: watched(files.writeFile),
        rename: watched(files.rename),
      },
    });
    const paths = makeCapcutProject(root, 'p', { timelines: true });
    const before = textsOf(paths);
    const answer = await fill();
    expect(torn).toEqual([]);
    expect(namesIn(root)).not.toContain('qx-tmp');
    // There are nine steps: three backups, three texts and three renames.
    if (failing === 10) expect(answer.ok).toBe(true);
    else expect([answer.reason, textsOf(paths)]).toEqual(['write', before]);
  }
});

test('a draft crops like its film, which takes black bars off first, and names the cameras it leaves out', async () => {
  const { root, videoPath, fill, ask } = capcutRig();
  makeCapcutProject(root, 'plain');
  const [path] = makeCapcutProject(root, 'p');
  await fill('plain');
  const payload = {
    videoPath,
    layout: 'top-gradient',
    rotate: 180,
    mirror: true,
    videoAlignX: 0,
    sourceCrop: { x: 0, y: 0, w: 1, h: 0.75 },
    candidate: { segments: [{ angle: { path: '/other.mp4', offset: 0 } }] },
  };
  expect((await ask('export-capcut', { payload, folder: 'p' })).leftOut).toEqual([
    'frame',
    'turn',
    'cameras',
  ]);
  const { clip } = JSON.parse(readFileSync(path!, 'utf8')).tracks[0].segments[0];
  // Of 1080 × 1920 pixels the lower 1440 lines remain, and of these the right 810 columns.
  expect([clip.scale.x, clip.transform.x, clip.transform.y]).toEqual(
    [4 / 3, -1 / 3, 1 / 3].map((each) => expect.closeTo(each, 3)),
  );
});

test('a draft has the clip’s shape, and each of its cuts shows the part that the film shows', async () => {
  const { root, videoPath, fill, ask } = capcutRig();
  makeCapcutProject(root, 'first');
  const [path] = makeCapcutProject(root, 'p');
  await fill('first');
  const segments = [
    { frame: { alignY: 0 } },
    { frame: { zoom: 2, alignX: 0 }, mirror: true },
    { face: { cx: 0.5, cy: 0.8, w: 0.2, h: 0.1, aspect: 9 / 16 } },
    { layout: 'original-fit' },
  ];
  const payload = {
    videoPath,
    layout: 'top-gradient',
    aspect: '16:9',
    faceFollow: 'track',
    candidate: { segments },
  };
  expect(await ask('export-capcut', { payload, folder: 'p' })).toMatchObject({ leftOut: ['frame', 'turn'] });
  const { canvas_config, tracks } = JSON.parse(readFileSync(path!, 'utf8'));
  expect(canvas_config).toMatchObject({ width: 1920, height: 1080, ratio: '16:9' });
  // Of the upright source a third is shown in each cut but the last.
  const places = tracks[0].segments.map(({ clip }: { clip: Record<string, { x: number; y: number }> }) =>
    [clip.scale!.x, clip.transform!.x, clip.transform!.y].map((value) => Number(value.toFixed(2))),
  );
  expect(places).toEqual([
    [3.16, 0, -2.16],
    [6.32, -1, 0],
    [3.16, 0, 2.12],
    [1, 0, 0],
  ]);
});

const WITH_CONTENT = JSON.stringify({ ...EMPTY_SEED, tracks: [{ segments: [{}] }] });

const linkInPlace = (path: string) => {
  renameSync(path, `${path}.real`);
  symlinkSync(`${path}.real`, path);
};

const SPOILERS: [string, string, (paths: string[]) => void, string?][] = [
  ['content in its copy', 'no-empty', (paths) => writeFileSync(paths[1]!, WITH_CONTENT)],
  ['a packed body', 'encrypted', (paths) => writeFileSync(paths[0]!, 'QUJD'), 'encrypted'],
  ["another editor's body", 'not-capcut', (paths) => writeFileSync(paths[0]!, '\ufeff {}'), 'not-capcut'],
];
if (isPosix) SPOILERS.push(['a linked body', 'no-empty', (paths) => linkInPlace(paths[0]!)]);
test.each(SPOILERS)('a project with %s is neither listed nor written', async (_, reason, spoil, hint) => {
  const { root, ask, fill } = capcutRig();
  spoil(makeCapcutProject(root, 'p', { timelines: true }));
  expect(await fill()).toEqual({ ok: false, way: 'draft', reason });
  expect(await ask('capcut:projects')).toEqual({ root, running: false, projects: [], hint });
  expect(namesIn(root)).not.toContain('.bak');
});

const CHANGES = ['running', 'no-empty', 'linked', 'write', 'source-moved'] as const;
test.each(CHANGES.filter((change) => isPosix || change !== 'linked'))(
  'what changes while the draft is built keeps it from being written: %s',
  async (reason) => {
    let isRunning = false;
    const changes = {
      running: () => (isRunning = true),
      'no-empty': () => writeFileSync(paths[0]!, WITH_CONTENT),
      linked: () => linkInPlace(paths[1]!),
      write: () => writeFileSync(paths[2]!, 'no JSON'),
      'source-moved': () => renameSync(videoPath, `${videoPath}.moved`),
    };
    const { root, videoPath, fill } = capcutRig(
      { run: async () => (isRunning ? '12' : exits(1)()) },
      changes[reason],
    );
    const paths = makeCapcutProject(root, 'p');
    expect(await fill('../drafts/p')).toMatchObject({ reason: 'no-empty' });
    expect(await fill()).toEqual({ ok: false, way: 'draft', reason, version: '6.1.0' });
    expect(namesIn(root)).not.toContain('.bak');
  },
);
