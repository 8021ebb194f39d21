import { execFileSync } from 'node:child_process';
import * as fs from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { afterAll, describe, expect, test } from 'vitest';
import type { Answer } from '#bridge/contract.ts';
import { createOtherProjectsScan } from '#projects/other-projects.ts';
import { projectFile } from '#projects/project-id.ts';
import { eachUsageFile } from '#projects/usage-scan.ts';
import { isPosix, posixTest } from '../../../test/posix.ts';
import { createMediaProbe } from '../ffmpeg/media-probe.ts';
import { createLibraryWrites } from '../library-writes.ts';
import { prepareImageFile, runToClose } from '../pictures/image-convert.ts';
import { heldUpright } from '../testing/held-upright.ts';
import { migrateLegacyBrandMarkDir } from './brand-marks.ts';
import { registerLibraryChannels } from './library-channels.ts';
import { createLibraryService } from './library-service.ts';
import type { LibraryRequests } from './requests.ts';
import { NO_NEIGHBOURS } from './testing/no-neighbours.ts';
import { createUserAssets } from './user-assets.ts';

const root = fs.mkdtempSync(join(tmpdir(), 'library-'));
afterAll(() => fs.rmSync(root, { recursive: true }));

function put(path: string, content: string | Buffer): string {
  fs.mkdirSync(dirname(path), { recursive: true });
  fs.writeFileSync(path, content);
  return path;
}
const png = await sharp({ create: { width: 6, height: 4, channels: 3, background: 'red' } })
  .png()
  .toBuffer();
const picture = put(join(root, 'Picture.PNG'), png);
const video = join(root, 'phone.mp4');
execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=s=64x36:d=1', video]);
heldUpright(video);

function openLibrary() {
  const dir = fs.mkdtempSync(join(root, 'user-'));
  const projectsDir = join(dir, 'projects');
  fs.mkdirSync(projectsDir);
  const writes = createLibraryWrites();
  const hooks = { afterScan: async (): Promise<unknown> => null };
  const assets = createUserAssets({
    rootDir: join(dir, 'assets'),
    extraDirs: { music: join(dir, 'bgm'), fonts: join(dir, 'fonts') },
    userDataDir: dir,
    projectsDir,
    trash: async (path) => fs.renameSync(path, join(dir, 'trashed')),
    async eachUsageFile(visit) {
      await eachUsageFile(
        {
          projectsDir,
          refFiles: [join(dir, 'keep.json'), join(dir, 'templates.json')],
          recipesDir: join(dir, 'recipes'),
        },
        visit,
      );
      await hooks.afterScan();
    },
  });
  const convert = {
    ffmpegPath: 'ffmpeg',
    run: runToClose,
    tmpDir: join(dir, 'tmp'),
    platform: 'linux',
    decodeFrames: async () => null,
  };
  const library = createLibraryService({
    assets,
    writes,
    plugs: NO_NEIGHBOURS,
    prepareImage: (path) => prepareImageFile(path, convert),
    probeShownVideo: createMediaProbe((name) => name).probeShownVideo,
  });
  const handlers = new Map<string, unknown>();
  registerLibraryChannels(
    { registerTrustedShortsHandle: (channel, handler) => void handlers.set(channel, handler) },
    {
      assets,
      library,
      writes,
      plugs: NO_NEIGHBOURS,
      openDialog: async () => ({ canceled: false, filePaths: [picture] }),
      imageConvertOptions: () => convert,
      scanOtherProjects: createOtherProjectsScan(projectsDir),
      isAllowedLayerPath: () => true,
      isNarrationPathAllowed: (path) => path.startsWith(join(dir, 'tts')),
    },
  );
  const pushed: unknown[] = [];
  const event = {
    sender: { isDestroyed: () => false, send: (_: string, value: unknown) => pushed.push(value) },
  };
  const ask = async <Channel extends keyof LibraryRequests>(channel: Channel, payload?: object) =>
    (handlers.get(channel) as (...args: unknown[]) => Answer<Channel>)(event, payload);
  const add = async (path: string) => (await library.addLibraryFiles([path])).added[0]!;
  const saveProject = (id: string, record: object) =>
    put(projectFile(projectsDir, id), JSON.stringify(record));
  return { dir, assets, library, writes, hooks, ask, add, saveProject, pushed };
}
type Rig = ReturnType<typeof openLibrary>;

describe('adding', () => {
  test('a drop takes what it can, in its order, and says why not for the rest', async () => {
    const { ask, assets, pushed } = openLibrary();
    const link = join(root, 'link.png');
    fs.symlinkSync(picture, link);
    const large = put(join(root, 'large.png'), png);
    fs.truncateSync(large, 20 * 1024 * 1024 + 1);
    const refused = [
      [put(join(root, 'notes.txt'), 'text'), 'unsupported'],
      [put(join(root, 'silent.mp3'), Buffer.alloc(5000)), 'unsupported'],
      [put(join(root, 'mp4.webm'), fs.readFileSync(video)), 'unsupported'],
      [put(join(root, 'broken.mp4'), '\0\0\0\x18ftypisom and no more'), 'unreadable'],
      [put(join(root, 'empty.png'), ''), 'unreadable'],
      [link, 'unreadable'],
      [`${root}/../${root.split('/').at(-1)}/Picture.PNG`, 'unreadable'],
      [large, 'too-large'],
    ];
    const answer = await ask('qx:shorts:assets:add-paths', {
      paths: [picture, 'relative.png', ...refused.map(([path]) => path), video, picture],
    });
    if (answer.canceled) throw new Error('nothing was looked at');
    expect(answer.failed.map(({ reason }) => reason)).toEqual(refused.map(([, reason]) => reason));
    expect(answer.added.map(({ kind }) => kind)).toEqual(['layers', 'videos', 'layers']);
    expect(await ask('qx:shorts:assets:list-all')).toMatchObject([
      {
        kind: 'layers',
        label: 'Picture',
        file: expect.stringMatching(/^[0-9a-f]{12}\.png$/),
        width: 6,
        height: 4,
      },
      {
        kind: 'videos',
        label: 'phone',
        durationSeconds: 1,
        width: 36,
        height: 64,
        url: expect.stringContaining('qx-media:'),
      },
    ]);
    expect(fs.readdirSync(assets.dirOf('videos'))).toHaveLength(2);
    const { size } = fs.statSync(video);
    expect(pushed.at(-1)).toEqual({ name: 'phone.mp4', done: size, total: size });
  });

  test('a video whose facts cannot be written is not kept, unless it was there before', async () => {
    const { add, library } = openLibrary();
    const { path } = await add(video);
    fs.rmSync(`${path}.json`);
    fs.mkdirSync(`${path}.json`);
    expect(await library.addVideoAsset(video)).toEqual({ ok: false, reason: 'unwritable' });
    fs.rmSync(path);
    expect(await library.addVideoAsset(video)).toEqual({ ok: false, reason: 'unwritable' });
    expect(fs.existsSync(path)).toBe(false);
  });

  posixTest(
    "another file under a video's name is set aside, and a link is never written through",
    async () => {
      const { add, library } = openLibrary();
      const long = put(
        join(root, 'long.mp4'),
        Buffer.concat([fs.readFileSync(video), Buffer.alloc(9_500_000, 'abcde')]),
      );
      const { path } = await add(long);
      fs.appendFileSync(path, '!');
      await add(long);
      expect(fs.readFileSync(path).equals(fs.readFileSync(long))).toBe(true);
      expect(fs.readdirSync(dirname(path)).filter((name) => name.startsWith('.stale-'))).toHaveLength(1);
      fs.rmSync(path);
      fs.symlinkSync(picture, path);
      expect(await library.addVideoAsset(long)).toEqual({ ok: false, reason: 'unwritable' });
      expect(fs.readdirSync(dirname(path)).filter((name) => name.startsWith('.incoming-'))).toEqual([]);
    },
  );

  test("the sweep of broken-off imports spares another process's young ones", () => {
    const { assets } = openLibrary();
    const names = [
      '.incoming-1-0123456789ab.mp4.tmp',
      '.incoming-2-0123456789ab.mov.tmp',
      '.incoming-mine.tmp',
    ];
    for (const name of names) put(join(assets.dirOf('videos'), name), 'half');
    expect(assets.sweepVideoTmp({ pid: 1 })).toEqual([names[0]]);
    expect(assets.sweepVideoTmp({ now: Date.now() + 25 * 3_600_000 })).toEqual([names[1]]);
  });

  test('a picture becomes a mark by a copy, and a removed mark is not proposed', async () => {
    const { ask, add, assets, dir } = openLibrary();
    const { file } = await add(picture);
    expect(
      await ask('qx:shorts:assets:copy', { kind: 'layers', file: `../layers/${file}`, to: 'brand-mark' }),
    ).toMatchObject({ reason: 'unreadable' });
    await ask('qx:shorts:assets:copy', { kind: 'layers', file, to: 'brand-mark' });
    expect((await ask('qx:shorts:brand-mark:get'))?.path).toBe(join(assets.dirOf('brand-mark'), file));
    await ask('qx:shorts:assets:remove', { kind: 'brand-mark', file, inUseBy: 'open' });
    expect(await ask('qx:shorts:brand-mark:get')).toBeNull();

    for (const name of ['logo.webp', 'notes.txt']) put(join(dir, 'brand-mark', name), '');
    migrateLegacyBrandMarkDir(join(dir, 'brand-mark'), assets.dirOf('brand-mark'));
    expect(fs.readdirSync(join(dir, 'brand-mark'))).toEqual(['notes.txt']);
    expect((await ask('qx:shorts:brand-mark:get'))?.path).toMatch(/logo\.webp$/);
  });
});

describe('what may be in use is never deleted', () => {
  const uses: [string, string, (rig: Rig, file: string) => unknown][] = [
    [
      'a project from another machine',
      'projects',
      (rig, file) => rig.saveProject('a', { path: `C:\\x\\layers\\${file}` }),
    ],
    [
      'a template',
      'templates',
      ({ dir }, file) => put(join(dir, 'templates.json'), `{"/a/layers/${file}":1}`),
    ],
    [
      'the recipe of a photo video',
      'projects',
      ({ dir }, file) => put(join(dir, 'recipes', 'a.json'), `{"bgm":"/a/layers/${file}"}`),
    ],
    ['the kept look', 'keep', ({ dir }, file) => put(join(dir, 'keep.json'), `["/a/layers/${file}"]`)],
    ['a broken project', 'unknown', ({ dir }) => put(projectFile(join(dir, 'projects'), 'a'), '{')],
    ['no projects folder', 'unknown', ({ dir }) => fs.rmdirSync(join(dir, 'projects'))],
    [
      'a save during the scan',
      'unknown',
      ({ hooks, writes }) => {
        hooks.afterScan = () => writes.usageWrite(() => null);
      },
    ],
    [
      'a folder that is a link',
      'unknown',
      ({ dir, assets }) => {
        fs.renameSync(assets.dirOf('layers'), `${dir}-outside`);
        fs.symlinkSync(`${dir}-outside`, assets.dirOf('layers'));
      },
    ],
  ];

  test.each(uses.filter(([what]) => isPosix || !what.includes('link')))(
    '%s hides the file, and the sweep leaves it',
    async (_, usage, use) => {
      const rig = openLibrary();
      const { file, path } = await rig.add(picture);
      use(rig, file);
      expect(await rig.ask('qx:shorts:assets:remove', { kind: 'layers', file })).toEqual({
        ok: true,
        hidden: true,
        usedBy: 1,
        usedIn: [usage],
      });
      await rig.assets.sweepHidden(rig.writes.watchActivity());
      expect(await rig.assets.list('layers')).toMatchObject([{ path, hidden: true }]);
      await rig.add(picture);
      expect((await rig.assets.list('layers'))[0]).not.toHaveProperty('hidden');
    },
  );

  test('what nothing names is deleted, at once or by the next sweep', async () => {
    const { dir, add, ask, assets, saveProject, hooks, writes } = openLibrary();
    const [image, clip] = [await add(picture), await add(video)];
    const song = put(join(assets.dirOf('music'), '노래.mp3'), 'sound');
    saveProject('a', { text: `see ${image.path} there`, video: clip.path, bgm: 'user:노래.mp3' });
    hooks.afterScan = async () => writes.noteAssetActivity();
    expect(await ask('qx:shorts:assets:remove', image)).toEqual({ ok: true, removed: true });
    expect(fs.readFileSync(join(dir, 'trashed'))).toEqual(png);
    expect(await ask('qx:shorts:assets:remove', { ...clip, inUseBy: 'a' })).toMatchObject({ usedBy: 1 });
    expect(await ask('qx:shorts:assets:remove', { kind: 'videos', file: `${clip.file}.json` })).toMatchObject(
      { ok: false },
    );
    await ask('qx:shorts:assets:remove', { kind: 'music', file: '노래.mp3' });

    saveProject('a', { bgm: 'user:노래.mp3' });
    const film = fs.readFileSync(clip.path);
    expect(await assets.sweepHidden(writes.watchActivity())).toMatchObject({ removed: [], reason: 'busy' });
    expect(await assets.sweepHidden(() => false)).toMatchObject({
      removed: [`videos/${clip.file}`],
      kept: ['music/노래.mp3'],
    });
    expect(fs.readFileSync(join(dir, 'trashed'))).toEqual(film);
    expect([image.path, clip.path, `${clip.path}.json`, song].filter(fs.existsSync)).toEqual([song]);
  });

  test('an add that meets a removal of the same file stores it again', async () => {
    const { add, ask } = openLibrary();
    const added = await add(picture);
    await Promise.all([ask('qx:shorts:assets:remove', added), add(picture)]);
    expect(fs.existsSync(added.path)).toBe(true);
  });
});

test("other projects' pictures and voices are offered, and a voice is copied once", async () => {
  const { add, ask, dir, saveProject } = openLibrary();
  const { path } = await add(picture);
  const voice = put(join(dir, 'tts', 'a.mp3'), 'voice');
  put(join(dir, 'bgm', 'A B 목소리.mp3'), 'other');
  const clips = [voice, '/etc/secret.mp3'].map((narration) => ({
    design: { path, narration: { path: narration } },
  }));
  saveProject('open', { name: 'open', clips });
  saveProject('other', { name: '  지난   영상 ', clips });
  expect(await ask('qx:shorts:assets:from-projects', { exclude: 'open' })).toMatchObject({
    items: [{ path, from: ['지난 영상'] }],
    voices: [{ path: voice, from: ['지난 영상'] }],
  });
  saveProject('other', { clips: [] });
  expect(await ask('qx:shorts:assets:from-projects', { exclude: 'open' })).toEqual({ items: [], voices: [] });

  const take = (payload: object) => ask('qx:shorts:assets:take-voice', { path: voice, ...payload });
  expect(await take({ name: '../a/b' })).toMatchObject({ file: 'a b 목소리 (2).mp3', copied: true });
  expect(await take({})).toMatchObject({ file: 'a b 목소리 (2).mp3', copied: false });
  expect(await take({ path: picture })).toEqual({ ok: false, reason: 'invalid-path' });
});
