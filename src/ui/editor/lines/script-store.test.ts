import { expect, test } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '../project/editor-store.ts';
import { script } from './script-store.ts';

test('the keys act on one thing, either words or what was chosen elsewhere', () => {
  editor.open(sampleProject);
  const chosen = () => [editor.get().picked?.kind, script.get().pick?.focus];
  editor.pick({ kind: 'cut', id: 'a' });
  script.set({ pick: { anchor: 0, focus: 2 } });
  expect(chosen()).toEqual([undefined, 2]);
  editor.pick({ kind: 'cut', id: 'a' });
  expect(chosen()).toEqual(['cut', undefined]);
});
