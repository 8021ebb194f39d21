import { expect, test } from 'vitest';
import { panelMemory, rememberPanel } from './editor-prefs.ts';

test('each project remembers its panel, the oldest are forgotten except for their bookmarks, and a broken record costs nothing', () => {
  const stored = new Map<string, string>();
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  };
  rememberPanel(storage, 'p', { tab: 'title', ctxWidth: 9000 }, 1);
  rememberPanel(storage, 'p', { tab: 'speed', clipId: 'second' }, 2);
  expect(panelMemory(storage, 'p')).toEqual({ at: 2, clipId: 'second', tab: 'speed', ctxWidth: 560 });
  rememberPanel(storage, 'p', { ctxWidth: null }, 3);
  expect(panelMemory(storage, 'p')).toEqual({ at: 3, clipId: 'second', tab: 'speed' });
  rememberPanel(storage, 'marked', { tab: 'title', bookmarks: [7] }, 3);
  for (let at = 4; at < 44; at++) rememberPanel(storage, `p${at}`, { tab: 'title' }, at);
  expect([panelMemory(storage, 'p'), panelMemory(storage, 'p4')]).toEqual([null, { at: 4, tab: 'title' }]);
  expect(panelMemory(storage, 'marked')).toEqual({ at: 3, bookmarks: [7] });
  for (const broken of ['{', '[]', '{"p":{"tab":"title"}}']) {
    expect(panelMemory({ getItem: () => broken }, 'p')).toBeNull();
  }
});
