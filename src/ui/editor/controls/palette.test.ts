import { expect, test } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { feature as caption } from '#ui/features/caption/caption.feature.ts';
import { feature as clip } from '#ui/features/clip/clip.feature.ts';
import { feature as frame } from '#ui/features/frame/frame.feature.ts';
import { feature as library } from '#ui/features/library/library.feature.ts';
import { feature as script } from '#ui/features/script/script.feature.ts';
import { feature as stage } from '#ui/features/stage/stage.feature.ts';
import { feature as timeline } from '#ui/features/timeline/timeline.feature.ts';
import { feature as title } from '#ui/features/title/title.feature.ts';
import { feature as workspace } from '#ui/features/workspace/workspace.feature.ts';
import { registerFeatures } from '#ui/places/register.ts';
import { type PaletteFacts, paletteKeyAction, paletteRows, searchPalette } from './palette.ts';

registerFeatures([caption, clip, frame, library, script, stage, timeline, title, workspace]);

const facts: PaletteFacts = {
  project: sampleProject,
  clip: sampleProject.clips[0]!,
  cutLocked: false,
  playhead: 2,
  cutId: 'a',
  canPlay: true,
  playing: false,
  canUndo: false,
  canRedo: false,
};

test('a control that is off says why, and the first reason counts', () => {
  const why = (change: Partial<PaletteFacts>) =>
    paletteRows({ ...facts, ...change }).find(({ id }) => id === 'control:splitCut')!.why;
  expect(why({})).toBeNull();
  expect(why({ playhead: 5, cutId: 'b' })).toContain('나뉘어');
  expect(why({ playhead: 5, cutLocked: true })).toContain('잠겨');
});

test('rows are found by any way of typing them, best ones first', () => {
  const rows = paletteRows({ ...facts, playing: true });
  const find = (query: string, recent: string[] = []) =>
    searchPalette(rows, query, recent).map(({ row }) => row.name);
  expect(find('대본')[0]).toBe('대본');
  // Finds a row by half a syllable, by Latin letters typed instead of Korean, by first consonants, and by another word.
  expect(['난', 'sksn', 'ㄴㄴㄱ', 'split'].map((query) => find(query)[0])).toEqual(Array(4).fill('나누기'));
  expect(find('멈추기')[0]).toBe('멈추기');
  expect(find('trim', ['control:trimAfter'])).toEqual(['뒤 자르기', '앞 자르기']);
  expect(find('없는 말')).toEqual([]);
  expect(searchPalette(rows, ' ', ['control:undo', 'gone'])[0]).toMatchObject({
    section: 'recent',
    row: { id: 'control:undo' },
  });
});

test('a tab is found by what stands in it, and by two words of it', () => {
  const rows = paletteRows(facts);
  const find = (query: string) => searchPalette(rows, query, []).map(({ row }) => row.name);
  expect([find('글꼴'), find('자막 색'), find('인트로'), find('16:9')]).toEqual([
    ['제목', '자막'],
    ['자막'],
    ['마무리'],
    ['화면'],
  ]);
});

test('Korean that is still being put together moves nothing and runs nothing', () => {
  const press = {
    code: '',
    keyCode: 0,
    isComposing: false,
    shiftKey: false,
    altKey: false,
    metaKey: false,
    ctrlKey: false,
  };
  expect(paletteKeyAction({ ...press, key: 'Enter' })).toBe('run');
  expect(paletteKeyAction({ ...press, key: 'Enter', isComposing: true })).toBeNull();
  expect(paletteKeyAction({ ...press, key: 'ArrowDown', keyCode: 229 })).toBeNull();
  expect(paletteKeyAction({ ...press, key: 'ㅏ', code: 'KeyK', metaKey: true })).toBe('close');
  expect(paletteKeyAction({ ...press, key: 'K', metaKey: true, shiftKey: true })).toBeNull();
});
