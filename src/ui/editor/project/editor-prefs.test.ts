import { expect, test } from 'vitest';
import { panelMemory, rememberPanel } from './editor-prefs.ts';

test('each project remembers its panel, the oldest are forgotten except for their bookmarks, and a broken record costs nothing', () => {
  rememberPanel('p', { tab: 'title', ctxWidth: 9000 }, 1);
  rememberPanel('p', { tab: 'speed', clipId: 'second' }, 2);
  expect(panelMemory('p')).toEqual({ at: 2, clipId: 'second', tab: 'speed', ctxWidth: 560 });
  rememberPanel('p', { ctxWidth: null }, 3);
  expect(panelMemory('p')).toEqual({ at: 3, clipId: 'second', tab: 'speed' });
  rememberPanel('marked', { tab: 'title', bookmarks: [7] }, 3);
  for (let at = 4; at < 44; at++) rememberPanel(`p${at}`, { tab: 'title' }, at);
  expect([panelMemory('p'), panelMemory('p4')]).toEqual([null, { at: 4, tab: 'title' }]);
  expect(panelMemory('marked')).toEqual({ at: 3, bookmarks: [7] });
  for (const broken of ['{', '[]', '{"p":{"tab":"title"}}']) {
    localStorage.setItem('editor-panels', broken);
    expect(panelMemory('p')).toBeNull();
  }
});
