import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import fc from 'fast-check';
import { afterAll, expect, test } from 'vitest';
import { designSubsetProblem, isTemplateShape } from '#shared/project/looks/template-check.ts';
import { BUILT_IN_TEMPLATES, templateFromDesign } from '#shared/project/looks/templates.ts';
import { anyCommand } from '#shared/testing/any-command.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { saveTemplateShots } from './template-shots.ts';
import { createTemplatesStore } from './templates-store.ts';

const root = mkdtempSync(join(tmpdir(), 'templates-'));
afterAll(() => rmSync(root, { recursive: true }));

const own = (id: string, more = {}) => ({ id, name: id, builtIn: false, design: {}, ...more });
const refused = (reason: string) => ({ ok: false, reason });

function storeWith(content?: string | object[]) {
  const file = join(mkdtempSync(join(root, 'store-')), 'templates.json');
  if (content)
    writeFileSync(
      file,
      Array.isArray(content) ? JSON.stringify({ version: 1, templates: content }) : content,
    );
  const store = createTemplatesStore(file);
  const ids = async () => {
    const answer = await store.list();
    return answer.ok ? answer.templates.map(({ id }) => id).join() : answer.reason;
  };
  return { store, file, ids };
}

test.each<[object, string | null]>([
  [{ speed: 1.05, endFade: false, brand: {}, title: { mode: 'fixed', offsetY: -12 } }, null],
  [{ dualFrame: { split: 0.5, top: {}, bottom: { zoom: 2 } }, videoCard: { frame: 'phone' } }, null],
  [{ speed: 1.025 }, 'speed'],
  [{ layout: 'round', layers: [] }, 'layers'],
  [{ captionColor: '#12345', aspect: '2:1' }, 'captionColor'],
  [{ aspect: '2:1', captionColor: '#12345' }, 'aspect'],
  [{ rotate: 90 }, 'rotate'],
  [{ constructor: 1 }, 'constructor'],
  [{ captionBold: null }, 'captionBold'],
  [{ brand: { nameFont: 'two  blanks' } }, 'brand'],
  [{ title: { mode: 'fixed', line1: 'x'.repeat(61) } }, 'title'],
  [{ title: {} }, 'title'],
  [{ outro: { enabled: true, accentColor: 'pink' } }, 'outro'],
  [{ thumbnail: { enabled: true, imagePath: '/a.png' } }, 'thumbnail'],
  [{ pauseAuto: { overSeconds: 1, keepSeconds: 0.3, ran: true } }, 'pauseAuto'],
  [{ captionOutlines: [{ color: 'white' }] }, 'captionOutlines'],
  [{ videoCard: { round: false } }, 'videoCard'],
])('the check of %j answers %s', (design, key) => {
  expect(designSubsetProblem(design)).toBe(key);
});

test('pinned layers and direction fields are checked', () => {
  const pin = { id: 'a', kind: 'text', from: 0, to: 1 };
  const long = Array(40).fill({ kind: 'a', more: 'x'.repeat(500) });
  expect(isTemplateShape(own('a', { pinnedLayers: [pin], timing: { leadSeconds: -1 } }))).toBe(true);
  for (const more of [
    { pinnedLayers: [] },
    { pinnedLayers: [{ ...pin, to: 0 }] },
    { source: null },
    { motions: long },
  ])
    expect(isTemplateShape(own('a', more))).toBe(false);
});

test('whatever look a clip can be given is saved and comes back equal', async () => {
  const { store } = storeWith();
  const dressed = fc.tuple(
    fc.constantFrom(...BUILT_IN_TEMPLATES),
    fc.array(anyCommand, { minLength: 80, maxLength: 120 }),
  );
  await fc.assert(
    fc.asyncProperty(dressed, async ([first, commands]) => {
      const kept = commands.filter(({ type }) => type !== 'remove-clip');
      const project = edited(
        sampleProject,
        { type: 'apply-template', clipId: 'clip', template: first },
        ...kept,
      );
      const template = templateFromDesign(project.clips[0]!.design, own('a'), { keepAssets: true });
      expect(await store.save(template)).toEqual({ ok: true });
      expect(await store.list()).toEqual({ ok: true, templates: [template] });
    }),
    { numRuns: 40 },
  );
});

test('changes take their turns, and the list is in the order of use', async () => {
  const { store, ids } = storeWith([
    own('a', { tag: 'mood', extra: 1 }),
    own('b', { tag: 'new' }),
    own('c', { design: 1 }),
  ]);
  const [, , copy] = await Promise.all([
    store.save(own('d')),
    store.touch('a'),
    store.duplicate('a', 'e', '둘째'),
    store.save(own('b')),
    store.rename('d', '새 이름'),
  ]);
  expect(await ids()).toBe('b,d,a,e');
  expect(copy).toEqual({ ok: true, template: own('e', { name: '둘째', tag: 'mood' }) });
  expect(
    await Promise.all([
      store.save(own('f', { design: { captionColor: 'pink' } })),
      store.save(own('builtin-f')),
      store.remove('a b'),
      store.rename('a', 'two\nlines'),
      store.duplicate('a', 'b', '셋째'),
      store.touch('gone'),
    ]),
  ).toEqual([
    { ...refused('invalid'), key: 'captionColor' },
    ...['invalid', 'invalid-id', 'invalid', 'invalid', 'not-found'].map(refused),
  ]);
});

test('a full list takes only changes and one fetched template', async () => {
  const { store } = storeWith(Array.from({ length: 200 }, (_, at) => own(`t${at}`)));
  expect(await store.save(own('new'))).toEqual(refused('limit'));
  expect(await store.duplicate('t1', 'new', 'a')).toEqual(refused('limit'));
  expect(await store.save(own('t1'))).toEqual({ ok: true });
  expect(await store.save(own('ref-1'), { fetched: true })).toEqual({ ok: true });
  expect(await store.save(own('ref-2'), { fetched: true })).toEqual(refused('limit'));
  // The same one comes again after its page was reloaded.
  await store.rename('ref-1', '내 이름');
  await store.save(own('ref-1'), { fetched: true });
  expect(await store.list()).toMatchObject({ templates: { 200: { id: 'ref-1', name: '내 이름' } } });
});

test('a damaged file is set aside before a write, and never written over', async () => {
  const { store, file, ids } = storeWith('{"version":2,"templates":[]}');
  expect([await ids(), await store.rename('a', 'b')]).toEqual(['corrupt', refused('not-found')]);
  mkdirSync(join(`${file}.bak`, 'in-the-way'), { recursive: true });
  await expect(store.save(own('a'))).rejects.toThrow();
  rmSync(`${file}.bak`, { recursive: true });
  await store.save(own('a'));
  expect([await ids(), readFileSync(`${file}.bak`, 'utf8')]).toEqual(['a', '{"version":2,"templates":[]}']);
  expect(await createTemplatesStore(root).save(own('a'))).toEqual(refused('unreadable'));
});

test('only stills of the cache are copied, under the numbers of their places', async () => {
  const [cache, secret] = [join(root, 'cache'), join(root, 'secret.png')];
  mkdirSync(cache);
  for (const path of [join(cache, 'a.png'), secret]) writeFileSync(path, 'picture');
  symlinkSync(secret, join(cache, 'link.png'));
  const folders = { defaultDownloadsDir: () => root, getShortsFrameCacheDir: async () => cache };
  const [foreign, path] = [[{ path: secret }, { path: join(cache, 'link.png') }], join(cache, 'a.png')];
  await saveTemplateShots([...foreign, { path, name: '../a' }, { path }], folders, new Date(2027, 0));
  expect(readdirSync(join(root, 'tessaline-templates-20270101-0000'))).toEqual([
    expect.stringMatching(/^03-.*a\.png$/),
    '04-template-4.png',
  ]);
  await expect(saveTemplateShots(foreign, folders)).rejects.toThrow('찾지 못했습니다');
});
