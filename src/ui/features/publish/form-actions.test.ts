import { expect, test, vi } from 'vitest';
import type { LibraryItem } from '#exports/library/requests.ts';
import {
  changeForm,
  changeTexts,
  changeTitle,
  fillEmptyTexts,
  takeTextsBack,
  writeTexts,
} from './form-actions.ts';
import { publishFromLibrary } from './hand-off.ts';
import { TEXTS } from './ko-publish.ts';
import { changeSet, publishing } from './publish-store.ts';

const kept = new Map<string, string>();
vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });

test('a film without a name asks for a title, and an AI replaces only what nobody wrote', async () => {
  let title = 'AI의 제목';
  const generate = async () => ({ ok: true, result: { uploads: [{ title, description: 'AI의 설명' }] } });
  vi.stubGlobal('qxDesktop', { shorts: { copy: { generate } } });
  const row = { id: 'film', title: '쇼츠 2', text: '바다', fileState: 'ok' } as LibraryItem;
  const set = () => publishing.get().set!;
  const titleNow = () => set().items[0]!.title;

  await publishFromLibrary([row]);
  expect(titleNow()).toBe('');
  changeTexts({ description: '내 설명' });
  await writeTexts(set());
  title = 'AI의 다른 제목';
  await writeTexts(set());
  expect(titleNow()).toBe(title);
  // The user's own text lies behind the first written one, also after the page was left.
  await publishFromLibrary([row]);
  takeTextsBack();
  expect(titleNow()).toBe('AI의 제목');
  takeTextsBack();
  expect(set().form.description).toBe('내 설명');

  changeTitle(0, '내 제목');
  await writeTexts(set());
  expect([titleNow(), set().form.description]).toEqual(['내 제목', 'AI의 설명']);
});

test('texts that are being written reach their video when it is opened again, or are given back', async () => {
  let answer = () => {};
  const generate = vi.fn(async () => {
    await new Promise<void>((done) => (answer = done));
    return {
      ok: true,
      orders: ['order'],
      result: { uploads: [{ title: '바다', description: 'AI의 설명' }] },
    };
  });
  const giveBack = vi.fn(async () => {});
  vi.stubGlobal('qxDesktop', { shorts: { copy: { generate } }, orders: { giveBack } });
  const rows = ['one', 'other'].map((id) => ({ id, title: id, text: id, fileState: 'ok' }) as LibraryItem);
  const open = (at: number) => publishFromLibrary([rows[at]!]);
  for (const next of [0, 1]) {
    await open(0);
    changeTexts({ description: '' });
    const writing = writeTexts(publishing.get().set!);
    await open(next);
    answer();
    expect(await writing).toBeNull();
    expect(publishing.get().set!.form.description).toBe(next === 0 ? 'AI의 설명' : '');
    expect(giveBack).toHaveBeenCalledTimes(next);
  }
  expect(giveBack).toHaveBeenCalledWith(['order']);

  // The form shows what is being sent.
  await open(0);
  changeTexts({ description: '내 설명' });
  const writing = writeTexts(publishing.get().set!);
  publishing.set({ sending: { done: 0, all: 1, isStopping: false } });
  answer();
  await writing;
  publishing.set({ sending: null });
  expect(publishing.get().set!.form.description).toBe('내 설명');
  expect(giveBack).toHaveBeenCalledTimes(2);

  // They wait behind what was typed meanwhile.
  const late = writeTexts(publishing.get().set!);
  changeTexts({ description: '내 설명, 토요일까지' });
  answer();
  expect(await late).toEqual({ text: TEXTS.late });
  expect(publishing.get().set!.form.description).toBe('내 설명, 토요일까지');
  takeTextsBack();
  expect(publishing.get().set!.form.description).toBe('AI의 설명');
});

test('texts that fill the empty form leave the film its title', async () => {
  const result = { uploads: [{ title: '바다', description: 'AI의 설명' }] };
  const generate = async () => ({ ok: true, result });
  const at = '2027-01-01';
  const meta = { qx_terms: { v: at, at, age14: true }, qx_age18_at: at };
  const consent = { get: async () => ({ meta }) };
  vi.stubGlobal('qxDesktop', { shorts: { consent, copy: { generate, prefillSupported: async () => true } } });
  const rows = [{ id: 'new', title: '새 영상', text: '새벽 바다', fileState: 'ok' } as LibraryItem];
  const shown = () => {
    const { items, form } = publishing.get().set!;
    return [items[0]!.title, form.description];
  };
  await publishFromLibrary(rows);
  await fillEmptyTexts(publishing.get().set!);
  expect(shown()).toEqual(['새 영상', 'AI의 설명']);
  await publishFromLibrary(rows);
  expect(shown()).toEqual(['새 영상', 'AI의 설명']);
  // A corrected film gets another text, which may name the new price.
  await publishFromLibrary([{ ...rows[0]!, text: '저녁 바다' }]);
  expect(shown()).toEqual(['새 영상', '']);
});

test('what was typed for several videos stays with those that are chosen again, also after a single one', async () => {
  const rows = ['a', 'b', 'c', 'd'].map(
    (id) => ({ id, title: id, text: id, fileState: 'ok' }) as LibraryItem,
  );
  const open = (...names: string[]) => publishFromLibrary(rows.filter(({ id }) => names.includes(id)));
  const shown = () => {
    const { items, form } = publishing.get().set!;
    return [items.map(({ title }) => title).join(), form.description, form.agreed];
  };
  await open('a', 'b');
  changeTitle(1, '내 제목');
  changeTexts({ description: '모두의 설명' });
  changeForm({ agreed: true });
  await open('a', 'b', 'c');
  expect(shown()).toEqual(['a,내 제목,c', '모두의 설명', false]);
  await open('d');
  expect(shown()).toEqual(['d', '', false]);
  await open('b');
  expect(shown()).toEqual(['내 제목', '', false]);
  await open('b', 'd');
  expect(shown()).toEqual(['내 제목,d', '모두의 설명', false]);
  // A title that was written later for a single video counts.
  await open('d');
  changeTitle(0, '새 제목');
  await open('b', 'd');
  expect(shown()).toEqual(['내 제목,새 제목', '모두의 설명', false]);

  changeSet({ results: [] });
  await open('b', 'd');
  expect(shown()).toEqual(['b,새 제목', '', false]);
  // Those that are left out keep theirs while others are posted.
  await open('a', 'c');
  expect(shown()).toEqual(['a,c', '모두의 설명', false]);
});
