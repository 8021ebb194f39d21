/*
 * Checks the keep store through its public methods and through the file it writes. Each test gets
 * a store on a path in a new temporary folder, where no file exists yet. Some tests then put their
 * own content, or even a folder, at that path to see how the store copes. The answers are compared
 * with the exact JSON text or the folder's listing, so leftover files and needless fields are
 * noticed, too.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createKeepStore, type KeepStore } from './keep-store.ts';

let dir: string;
let file: string;
let keep: KeepStore;
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), 'keep-'));
  file = join(dir, 'keep.json');
  keep = createKeepStore(file);
});
afterEach(() => rm(dir, { recursive: true }));

const read = () => readFile(file, 'utf8');
const invalid = { ok: false, reason: 'invalid' };
const spot = { clipId: 'clip', playhead: 12.5, tab: 'captions' };
const textStyle = (id: string, look: object = { color: 'white' }) => ({ id, name: '내 글자', look });

test('changes that come together are all kept, and what is unused leaves no trace in the file', async () => {
  expect(await keep.get()).toMatchObject({ ok: true, look: null, textStyles: [], projectTags: {} });
  expect(existsSync(file)).toBe(false);

  // Started together without waiting for each other, so a store that let two changes read the same
  // old state would lose one of them. The expected file also shows that the repeated tag is stored
  // once and the colour in lower case.
  await Promise.all([
    keep.addFavoriteColor('#FFAA00'),
    keep.setProjectTags('one', ['설교', '설교', '주일']),
    keep.setSpot('one', spot),
    keep.addTextStyle(textStyle('a')),
    keep.setLook({ captionColor: 'yellow' }, 'template'),
  ]);
  expect(await keep.getSpot('one')).toEqual({ ok: true, spot });
  expect(await read()).toBe(
    `${JSON.stringify(
      {
        version: 1,
        look: { captionColor: 'yellow' },
        defaultTemplateId: 'template',
        textStyles: [textStyle('a')],
        projectTags: { one: ['설교', '주일'] },
        favoriteColors: ['#ffaa00'],
        lastSpots: { one: spot },
      },
      null,
      2,
    )}\n`,
  );
  // No temporary or backup file may remain beside the stored one.
  expect(await readdir(dir)).toEqual(['keep.json']);

  // When a template is deleted, its look stays. When a project is deleted, its tags and last position are deleted, too.
  expect(await keep.forgetDefault('other')).toMatchObject({ defaultTemplateId: 'template' });
  expect(await keep.forgetDefault('template')).toMatchObject({
    look: { captionColor: 'yellow' },
    defaultTemplateId: null,
  });
  await keep.forgetSpot('one');
  expect(await keep.forgetProjectTags('one')).toMatchObject({ projectTags: {} });
  // Emptied tags and spots and the cleared template id vanish from the file instead of staying as
  // empty values.
  expect(Object.keys(JSON.parse(await read()))).toEqual(['version', 'look', 'textStyles', 'favoriteColors']);
});

test('the oldest make room for new ones, and ids that name parts of every object are plain ids', async () => {
  // One more than the limit of 24, so `s0` is pushed out and `s24` to `s1` remain, newest first.
  for (let index = 0; index < 25; index++)
    await keep.addStyle('title', { ...textStyle(`s${index}`, { size: 1 }) });
  // An existing id is replaced and moves to the front, so the count stays at 24 and `s24` and
  // `s23` follow.
  const view = await keep.addStyle('title', textStyle('s5', { size: 2 }));
  expect(view.ok && view.titleStyles.map((style) => style.id).slice(0, 3)).toEqual(['s5', 's24', 's23']);
  expect(view.ok && view.titleStyles).toHaveLength(24);

  const spots = Array.from({ length: 200 }, (_, index) => [`p${index}`, spot]);
  await writeFile(file, JSON.stringify({ lastSpots: Object.fromEntries(spots) }));
  // The file already holds 200 spots, the limit. Setting `p0` again makes it the newest, so the
  // next new id pushes out `p1` instead.
  await keep.setSpot('p0', { ...spot, playhead: 1 });
  await keep.setSpot('__proto__', spot);
  expect(await keep.getSpot('p1')).toEqual({ ok: true, spot: null });
  expect(await keep.getSpot('p0')).toMatchObject({ spot: { playhead: 1 } });
  expect(await keep.getSpot('__proto__')).toEqual({ ok: true, spot });
  // Nothing was stored under this id, so a property that every object inherits must not be taken
  // for a spot.
  expect(await keep.getSpot('constructor')).toEqual({ ok: true, spot: null });

  const colors = Array.from({ length: 12 }, (_, index) => `#0000${index + 10}`);
  for (const color of colors) await keep.addFavoriteColor(color);
  // Unlike styles and spots, a thirteenth colour is refused rather than pushing out the oldest.
  // Adding one that is already there still succeeds and leaves the order alone.
  expect(await keep.addFavoriteColor('#ffffff')).toEqual({ ok: false, reason: 'full' });
  expect(await keep.addFavoriteColor('#000010')).toMatchObject({ ok: true, favoriteColors: colors });
});

test('what breaks a rule is refused before the file is read', async () => {
  // A folder in the file's place makes every read fail. An answer of `invalid` instead of
  // `unreadable` therefore shows that the value was checked first.
  await mkdir(file);
  expect(await keep.get()).toEqual({ ok: false, reason: 'unreadable' });
  expect(await keep.addFavoriteColor('#ffffff')).toEqual({ ok: false, reason: 'unreadable' });

  const thumb = 'data:image/jpeg;base64,AAAA';
  // Each entry is meant to break one rule. The huge look, for example, is 65,530 characters plus
  // 11 for the JSON around them, which makes 65,541 bytes and exceeds the limit of 65,536.
  const refused: Record<string, Promise<unknown>> = {
    'layers in a look': keep.setLook({ layers: [] }),
    'a huge look': keep.setLook({ note: 'x'.repeat(65_530) }),
    'a template without a look': keep.setLook(null, 'template'),
    'a text style without a colour': keep.addTextStyle(textStyle('a', { bold: true })),
    'an unknown key': keep.addTextStyle(textStyle('a', { color: 'white', blink: true })),
    'no size': keep.addTextStyle(textStyle('a', { color: 'white', size: 0 })),
    'a third key in an outline': keep.addTextStyle(
      textStyle('a', { color: 'white', outline: { color: 'ink', width: 2, blur: 1 } }),
    ),
    'a comma in a font': keep.addTextStyle(textStyle('a', { color: 'white', fontFamily: 'A,B' })),
    'a caption key in a title': keep.addStyle('title', textStyle('a', { captionColor: 'white' })),
    'a list': keep.addStyle('caption', textStyle('a', { captionColor: [] })),
    'a kind that every object has': keep.addStyle('constructor', textStyle('a')),
    'a photo': keep.addStyle('title', { ...textStyle('a', { size: 1 }), thumb }),
    'six tags': keep.setProjectTags('one', ['1', '2', '3', '4', '5', '6']),
    'a late play head': keep.setSpot('one', { ...spot, playhead: 86_401 }),
    'a fourth key in a spot': keep.setSpot('one', { ...spot, zoom: 1 }),
    'a colour without #': keep.addFavoriteColor('ffffff'),
  };
  // The last tag looks like one syllable but is decomposed into two characters, so it differs from
  // its NFC form. The one before it has 13 characters, one too many.
  for (const tag of ['', ' a', 'a/b', '#a', 'a,b', 'x'.repeat(13), '가'.normalize('NFD')]) {
    refused[`the tag "${tag}"`] = keep.setProjectTags('one', [tag]);
  }
  for (const [name, answer] of Object.entries(refused)) expect(await answer, name).toEqual(invalid);
  expect(await readdir(dir)).toEqual(['keep.json']);
});

test('a damaged file is set aside only when the user changes something', async () => {
  await writeFile(file, '[]');
  // The answer is `ok` although nothing is written: leaving the editor isn't a change worth
  // replacing a damaged file for.
  expect(await keep.setSpot('one', spot)).toEqual({ ok: true });
  expect(await read()).toBe('[]');
  await keep.addFavoriteColor('#ffffff');
  expect(await readFile(`${file}.bak`, 'utf8')).toBe('[]');
  expect(JSON.parse(await read())).toEqual({ version: 1, textStyles: [], favoriteColors: ['#ffffff'] });

  // A damaged entry is dropped, and the others stay.
  const tags = { one: ['좋음', 'a/b', '좋음'], 'bad id': ['x'], two: 'x' };
  // Only the valid parts survive: the number among the styles, the tag with a slash, the repeated
  // tag, the id with a space and the tags that aren't a list are all dropped.
  await writeFile(file, JSON.stringify({ version: 2, textStyles: [textStyle('a'), 3], projectTags: tags }));
  expect(await keep.get()).toMatchObject({ textStyles: [textStyle('a')], projectTags: { one: ['좋음'] } });
});
