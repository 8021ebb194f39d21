import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { AiMadeRows } from '#shared/ai-kinds.ts';
import { aiKindsUsed, exportAiInfo, marksOf } from '#shared/ai-label.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { testFolder } from '../../../test/fixtures/ai-client.ts';
import { createLabelAiExport } from './label-export.ts';
import { createAiMadeStore, markAiCopy } from './made-store.ts';
import { createAiPendingStore } from './pending-store.ts';

const at = '2026-01-01T00:00:00.000Z';
const row = { kind: 'image', at } as const;

function fileWith(content: unknown) {
  const path = join(testFolder(), 'store.json');
  writeFileSync(path, JSON.stringify(content));
  return { path, read: (ending = '') => JSON.parse(readFileSync(path + ending, 'utf8')) };
}

test('silence is no consent, also not after a later yes, and a copy has none', async () => {
  const [a, b] = [resolve('/a'), resolve('/b')];
  const file = fileWith({
    items: { [a]: { ...row, sticker: true, shareConsent: true, provider: 'x' }, relative: row },
  });
  const made = createAiMadeStore(file.path);
  expect(await made.shareState()).toBe('undecided');
  await made.share(true);
  expect(file.read()).toEqual({
    version: 1,
    share: 'on',
    items: { [a]: { ...row, sticker: true, shareConsent: false } },
  });
  await markAiCopy(made, { sourcePath: a, copyPath: b });
  expect(file.read().items[b]).toEqual({ kind: 'image', at: expect.any(String), sticker: true });
  expect(await createAiMadeStore(fileWith({ share: 'on', shareOff: true, items: {} }).path).shareOn()).toBe(
    false,
  );
});

test('a sound is known by its content, since another one may get the name of a deleted one', async () => {
  const dir = testFolder();
  const soundAt = (name: string, content: string) => {
    writeFileSync(join(dir, name), content);
    return join(dir, name);
  };
  const store = createAiMadeStore(join(dir, 'made.json'));
  const kindsWith = async (name: string) =>
    aiKindsUsed({}, { design: { bgm: { id: `user:${name}` } } }, await store.read());
  await store.put(soundAt('song.mp3', 'by an AI'), { kind: 'music', at });
  await store.put(soundAt('other.mp3', 'by an AI, too'), { kind: 'music', at });

  await store.recognizeSound(soundAt('song.mp3', 'sung by the user'));
  expect([await kindsWith('song.mp3'), await kindsWith('other.mp3')]).toEqual([[], ['music']]);
  await store.recognizeSound(soundAt('renamed.mp3', 'by an AI, too'));
  expect(await kindsWith('renamed.mp3')).toEqual(['music']);
});

test('the oldest rows go, a broken file is put aside, and an unreadable one is never written', async () => {
  const paths = Array.from({ length: 10_001 }, (_, index) => resolve(`/${index}`));
  const full = createAiMadeStore(
    fileWith({ items: Object.fromEntries(paths.slice(0, -1).map((path) => [path, row])) }).path,
  );
  await Promise.all([full.put(paths[0]!, row), full.put(paths[10_000]!, row)]);
  expect(Object.keys(await full.read())).toEqual([...paths.slice(2, -1), paths[0], paths[10_000]]);

  const broken = fileWith({ items: [] });
  expect(await createAiMadeStore(broken.path).put(paths[0]!, row)).toBe(true);
  expect(broken.read('.bad')).toEqual({ items: [] });
  expect(await createAiMadeStore(testFolder()).put(paths[0]!, row)).toBe(false);
});

test('pending jobs are asked for during a month, and only a stamped row may share', async () => {
  const month = 30 * 86_400_000;
  const job = { kind: 'video', option: '5s', at: 1, share: true } as const;
  const items = [
    { ...job, jobId: 'old', at: 0 },
    { ...job, jobId: 'odd', option: '30s' },
    { ...job, jobId: 'plain' },
  ];
  const file = fileWith({ items });
  const pending = createAiPendingStore(file.path, undefined, () => month);
  await pending.add({ ...job, jobId: 'new' });
  expect(await pending.list()).toEqual([
    { ...job, jobId: 'plain', share: false },
    { ...job, jobId: 'new', at: month },
  ]);
  expect(file.read().items).toHaveLength(2);
});

const made: AiMadeRows = {
  '/sticker': { ...row, sticker: true, provider: 'fal' },
  'C:\\bgm\\song.mp3': { kind: 'music', at, provider: 'elevenlabs' },
  '/bgm/clone.mp3': { kind: 'voice-clone', at },
  '/bgm/ai-sfx-1.mp3': { kind: 'sfx', at, provider: 'elevenlabs' },
  '/dub': { kind: 'dub', at, provider: 'google' },
};

test.each<[object, object | null, string[], string[]]>([
  [
    { videoPath: '/own', layers: [{ kind: 'text', path: '/sticker' }], bgm: { id: 'user:clone.mp3' } },
    null,
    [],
    [],
  ],
  [
    { bgm: { id: 'user:song.mp3' }, layers: [{ kind: 'image', path: '/sticker' }] },
    null,
    ['sticker', 'music'],
    ['elevenlabs', 'fal'],
  ],
  [
    {
      sfx: [
        { sound: 'pop', at: 1 },
        { sound: 'user:ai-sfx-1.mp3', at: 2 },
      ],
    },
    null,
    ['sfx'],
    ['elevenlabs'],
  ],
  [{ narration: { path: '/dub' } }, { aiVoice: true }, ['voice'], ['google']],
  [{}, { aiVoice: true }, ['scratch'], []],
  [{ brandOverlay: { placement: 'off', markPath: '/sticker' } }, null, [], []],
  [{ ending: { markPath: '/sticker' } }, null, ['sticker'], ['fal']],
  [{ endingVideo: { path: '/sticker' } }, null, ['sticker'], ['fal']],
  [{ thumbnailImage: '/sticker' }, null, ['sticker'], ['fal']],
])('the film %j with %j holds %j', (payload, record, kinds, providers) => {
  expect(exportAiInfo({ payload: payload as RenderPayload, record, made })).toEqual({ kinds, providers });
});

test('a logo that is off counts only on an end card', () => {
  const brand = { placement: 'off', markPath: '/logo' } as const;
  expect([marksOf({ brand }), marksOf({ brand, outro: { enabled: true } })]).toEqual([[], ['/logo']]);
});

test('no program runs for a film without AI, and a label that fails leaves the film as it was', async () => {
  const dir = testFolder();
  const [film, temp] = [join(dir, 'film.mp4'), join(dir, 'temp')];
  mkdirSync(temp);
  writeFileSync(film, 'film');
  const ffmpeg = vi.fn(async (args: string[]) => writeFileSync(args.at(-1)!, ''));
  const label = createLabelAiExport({
    made: { read: async () => made },
    productName: 'P',
    ffmpeg,
    tmpDir: () => temp,
    log() {},
  });
  expect(await label(film, { videoPath: '/own' } as RenderPayload, null)).toBeNull();
  expect(ffmpeg).not.toHaveBeenCalled();
  expect(await label(film, { videoPath: '/sticker' } as RenderPayload, null)).toMatchObject({
    status: 'failed',
    kinds: ['sticker'],
  });
  expect([readFileSync(film, 'utf8'), readdirSync(temp)]).toEqual(['film', []]);
});

test.skipIf(!existsSync('/dev/shm'))(
  'a film on another disk is labelled, too, however long its name',
  async () => {
    const temp = mkdtempSync('/dev/shm/ai-label-');
    onTestFinished(() => rm(temp, { recursive: true, force: true, maxRetries: 9 }));
    const film = join(testFolder(), `${'긴'.repeat(80)}.mp4`);
    writeFileSync(film, 'film');
    const label = createLabelAiExport({
      made: { read: async () => made },
      productName: 'P',
      ffmpeg: async (args) => writeFileSync(args.at(-1)!, 'labelled'),
      tmpDir: () => temp,
      log() {},
    });
    expect(await label(film, { videoPath: '/sticker' } as RenderPayload, null)).toMatchObject({
      status: 'added',
    });
    expect([readFileSync(film, 'utf8'), readdirSync(dirname(film)).length]).toEqual(['labelled', 1]);
  },
);
