import { afterEach, expect, test, vi } from 'vitest';
import { refsOfDoc } from '#church/thumbs/cards/card-record.ts';
import { type CardWriter, createSession } from './editor/session.ts';
import { fitTitle, LINE_HEIGHT } from './paint/layout.ts';
import {
  docOf,
  lookOf,
  moveOf,
  withBackground,
  withEarlierBackground,
  withLook,
  withMove,
  withoutSticker,
  withPhoto,
  withText,
} from './thumb-doc.ts';

/** Longer than anything here waits. Other tests of the same process may have left timers that never end. */
const MINUTE_MS = 60_000;

afterEach(() => vi.useRealTimers());

test('a stored document is mended, and names its photos before its stickers', () => {
  const stickers = Array.from({ length: 70 }, (_, index) => ({
    id: `olive-branch-${index}`,
    key: `key-no-${index}`,
  }));
  const doc = docOf({
    stickers: [null, ...stickers],
    theme: 'constructor',
    font: 'toString',
    moves: { wide: { text: { dx: 9, scale: 'x' } } },
    photos: { photo: 'photo-0001', cutout: '../x', background: 'bg-000001' },
  });
  expect(doc).toMatchObject({ theme: 'preacher-right', font: null, photos: { cutout: null } });
  expect(moveOf(doc, 'wide', 'text')).toEqual({ dx: 1, dy: 0, scale: 1, turn: 0 });
  expect(refsOfDoc(withLook(doc, lookOf(doc))).slice(0, 2)).toEqual(['photo-0001', 'bg-000001']);
});

test('a look brings the design and leaves words and person; a sticker follows into sizes where it was not placed', () => {
  const designed = docOf({ theme: 'lent', stickers: [{ key: 's', id: 'fig' }], text: { title: '지난주' } });
  const moved = withMove(
    withMove(withPhoto(designed, 'photo-0001'), 'wide', 's', { dx: 0.3 }),
    'wide',
    'text',
    { dx: 0.1 },
  );
  expect(JSON.stringify(lookOf(moved))).not.toMatch(/지난주|photo-0001/);
  const doc = withLook(docOf({ text: { title: '이번 주' }, photos: { photo: 'photo-0002' } }), lookOf(moved));
  expect(doc).toMatchObject({ theme: 'lent', text: { title: '이번 주' }, photos: { photo: 'photo-0002' } });
  expect([moveOf(doc, 'tall', 's').dx, moveOf(doc, 'tall', 'text').dx]).toEqual([0.3, 0]);
  expect(moveOf(withMove(doc, 'tall', 's', { dx: -0.2 }), 'wide', 's').dx).toBe(0.3);
  expect(Object.keys(withoutSticker(doc, 's').moves.wide)).toEqual(['text']);
});

test('a background that an AI has drawn can be put back after others, and after a look has replaced it', () => {
  const drawn = docOf({ photos: { background: 'bg-drawn' } });
  const looked = withLook(withBackground(withBackground(drawn, null), 'bg-other'), docOf(null));
  expect(refsOfDoc(looked).slice(0, 2)).toEqual(['bg-drawn', 'bg-other']);
  const other = withEarlierBackground(docOf(JSON.parse(JSON.stringify(looked))));
  expect([other, withEarlierBackground(other)].map(({ photos }) => photos.background)).toEqual([
    'bg-other',
    'bg-drawn',
  ]);
  expect(lookOf(withBackground(other, null)).photos.earlier).toEqual([]);
});

test.each([
  ['믿음', ['믿음']],
  ['두려워 말라 내가 너와 함께 함이라', ['두려워 말라', '내가 너와', '함께 함이라']],
  ['항상 기뻐하라 쉬지 말고\n\n기도하라', ['항상 기뻐하라 쉬지 말고', '기도하라']],
  ['가'.repeat(120), null],
  ['여호와는 나의 목자시니 '.repeat(9), null],
])('the title %j fits whole', (title, expected) => {
  const room = { width: 700, height: 400 };
  const { size, lines } = fitTitle(
    title,
    room,
    100 + 10 * Number(!title.includes('\n')),
    (text) => text.length,
  );
  expect(lines).toEqual(expected ?? lines);
  expect(lines.join('').replace(/\s/g, '')).toBe(title.replace(/\s/g, ''));
  expect(Math.max(...lines.map(({ length }) => length)) * size).toBeLessThanOrEqual(room.width);
  expect(lines.length * size * LINE_HEIGHT).toBeLessThanOrEqual(room.height);
});

function openSession() {
  vi.useFakeTimers();
  const writer = {
    preview: vi.fn<CardWriter['preview']>(async () => null),
    save: vi.fn<CardWriter['save']>(async () => ({ ok: true })),
  };
  const session = createSession({ doc: docOf(null), size: 'wide', saving: 'new', outcome: null }, writer);
  return {
    session,
    writer,
    type: (title: string, run?: string) => session.edit((doc) => withText(doc, { title }), run),
    written: () => writer.save.mock.calls.map(([{ doc }]) => doc.text.title),
  };
}

test('a card is written when its changes rest, and a failed write is not forgotten', async () => {
  const { session, writer, type, written } = openSession();
  session.showSize('tall');
  expect([await session.flush(), written()]).toEqual([true, []]);
  for (const title of ['믿', '믿음']) type(title, 'title');
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect([written(), session.store.get().saving]).toEqual([['믿음'], 'saved']);

  writer.save.mockResolvedValueOnce({ ok: false, reason: 'write' });
  session.noteExport();
  session.undo();
  expect([await session.flush(), session.store.get().saving]).toEqual([false, 'failed']);
  expect(await session.flush()).toBe(true);
  expect(writer.save).toHaveBeenLastCalledWith({
    doc: docOf(null),
    size: 'tall',
    saved: true,
    preview: null,
  });
});

test('neither a slow preview nor work that ends after closing writes over the last change', async () => {
  const { session, writer, type, written } = openSession();
  let finishPreview = (_: null) => {};
  writer.preview.mockImplementationOnce(
    () =>
      new Promise((done) => {
        finishPreview = done;
      }),
  );
  type('먼저');
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  type('나중');
  session.saveAtOnce();
  finishPreview(null);
  await session.flush();
  session.close();
  type('닫은 뒤');
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(new Set(written())).toEqual(new Set(['나중']));
});
