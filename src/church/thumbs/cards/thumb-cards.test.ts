/*
 * Uses the card store on a real temporary folder and checks both the answers and the files that
 * remain. The first test follows one card through saving, copying, renaming and the loss of the
 * index, so its steps build on each other. The others cover photos shared by cards, requests that
 * must be refused without touching the disk outside the cards, and the limits of the search for
 * references.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { expect, test } from 'vitest';
import { portrait } from '../testing/stand-ins.ts';
import { good, thumbFolder } from '../testing/thumb-folder.ts';
import { refsOfDoc } from './card-record.ts';

/**
 * The letters at the start and at position 8 are enough to be recognised as WebP. The padding sets
 * the size.
 */
const webp = (length = 20) => Buffer.from('RIFF....WEBP'.padEnd(length));
const titled = (title: string) => ({ text: { title } });

test('a card keeps what a later save leaves out, and its place when it is renamed', async () => {
  const { cards, inData } = thumbFolder();
  const listed = async () => (await good(cards.list())).cards;
  // Listing an empty store must not create its folder.
  expect([await listed(), existsSync(inData('church-thumbs'))]).toEqual([[], false]);

  await good(cards.save({ id: 'card-0001', doc: {}, size: 'tall', ai: true, saved: true, preview: webp() }));
  // Leaving out size, ai and saved keeps the earlier values, and a null preview keeps the picture.
  // The clock can still show 1000, so updatedAt becomes 1000 + 1.
  const { card } = await good(cards.save({ id: 'card-0001', doc: titled(' 참된\n 쉼 '), preview: null }));
  expect(card).toMatchObject({
    title: '참된 쉼',
    size: 'tall',
    ai: true,
    savedAt: 1000,
    preview: true,
    updatedAt: 1001,
  });
  expect(card).not.toHaveProperty('refs');

  const { card: copy } = await good(cards.copy({ id: card.id, name: '둘째' }));
  expect(copy).toMatchObject({ name: '둘째', savedAt: null, updatedAt: 1002 });
  expect((await good(cards.preview({ id: copy.id }))).bytes).toEqual(webp());
  await good(cards.rename({ id: card.id, name: '첫째' }));
  await good(cards.rename({ id: copy.id, name: '  ' }));
  // Renaming leaves updatedAt alone, so the copy with 1002 stays before the original with 1001. A
  // name of spaces becomes null.
  expect((await listed()).map(({ name }) => name)).toEqual([null, '첫째']);
  expect((await good(cards.open({ id: copy.id }))).doc).toEqual(titled(' 참된\n 쉼 '));

  const whole = await listed();
  const index = inData('church-thumbs', 'index.json');
  // The names survive because a rename also writes the card's own file.
  rmSync(index);
  expect([await listed(), existsSync(index)]).toEqual([whole, true]);
  writeFileSync(index, '{"cards');
  expect([await listed(), readFileSync(`${index}.bak`, 'utf8')]).toEqual([whole, '{"cards']);
});

test('a photo goes with the last card that uses it', async () => {
  const { cards, files, photosDir, inData } = thumbFolder();
  const { id } = await good(files.photo({ bytes: await portrait(), kind: 'photo' }));
  // The suffix names a variant of the photo, and the reference counts for the photo itself.
  await good(cards.save({ id: 'card-0001', doc: { photos: { cutout: `${id}.cut` } } }));
  const { card: copy } = await good(cards.copy({ id: 'card-0001' }));
  await good(cards.remove({ id: 'card-0001' }));
  expect(readdirSync(photosDir)).toHaveLength(1);
  // Without the index, it is unknown which photos the copy uses.
  rmSync(inData('church-thumbs', 'index.json'));
  expect(await files.forget([id])).toBe(0);
  // Removing the copy rebuilds the list from its folder and writes an index without it. After that
  // the photo is known to be unused and goes too.
  await good(cards.remove({ id: copy.id }));
  expect(readdirSync(photosDir)).toEqual([]);
  expect(await cards.remove({ id: copy.id })).toEqual({ ok: false, reason: 'missing' });
});

test('no request reaches outside the cards, and a failed write says so', async () => {
  const { cards, inData } = thumbFolder();
  // In card-full, doc.json is a folder, so writing the document there must fail.
  for (const dir of ['church-thumbs/card-full/doc.json', 'outside'])
    mkdirSync(inData(dir), { recursive: true });
  symlinkSync(inData('outside'), inData('church-thumbs', 'card-link'));
  // The first six fail on the form of the id. The others fail on a linked folder, an array as
  // document, a preview one byte over the limit, and a rename without a name.
  const refused = await Promise.all([
    ...[cards.save, cards.open, cards.preview, cards.copy, cards.rename, cards.remove].map((ask) =>
      ask({ id: '../outside', doc: {}, name: '' }),
    ),
    cards.save({ id: 'card-link', doc: {} }),
    cards.remove({ id: 'card-link' }),
    cards.save({ id: 'card-0001', doc: [] }),
    cards.save({ id: 'card-0001', doc: {}, preview: webp(1_048_577) }),
    cards.rename({ id: 'card-0001' }),
  ]);
  expect(refused).toEqual(refused.map(() => ({ ok: false, reason: 'invalid' })));
  expect(await cards.save({ id: 'card-full', doc: {} })).toEqual({ ok: false, reason: 'write' });
  // The failed save must leave no temporary file behind.
  expect([readdirSync(inData('outside')), readdirSync(inData('church-thumbs', 'card-full'))]).toEqual([
    [],
    ['doc.json'],
  ]);
});

test('references are the first 64 down to level eight', () => {
  // Puts the id exactly at the given level. Under b, everything lies one level deeper, so
  // photo-nine ends up at level nine and isn't found.
  const nested = (level: number, id: string): object => ({ in: level > 1 ? nested(level - 1, id) : id });
  expect(refsOfDoc({ ...nested(8, 'photo-eight.cut'), b: nested(8, 'photo-nine') })).toEqual(['photo-eight']);
  const many = Array.from({ length: 70 }, (_, index) => `photo-no-${index}`);
  expect(refsOfDoc({ many })).toEqual(many.slice(0, 64));
});
