import { expect, test } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { createEditor } from '#ui/editor/project/editor-store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { PLATE_TEXTS } from './ko-sound.ts';
import { createVoicePlates, MUSIC_DESIGNS, type MusicChoice, musicChoiceOf } from './voice-plate.ts';

function start(answer: object = { ok: true }) {
  const editor = createEditor();
  editor.open(sampleProject);
  const voice = { onProgress: () => () => {}, separate: async () => answer };
  const plates = createVoicePlates(editor, () => voice as never);
  return {
    editor,
    choose: (choice: MusicChoice) =>
      plates.setDesignWithVoicePlate(editor.get().clip!, MUSIC_DESIGNS[choice]),
    shown: () => [musicChoiceOf(editor.get().clip!.design), plates.get().line?.text],
  };
}

test('a choice holds once its plate is made; another one meanwhile is refused, or takes it back', async () => {
  const { choose, shown } = start();
  await Promise.all([choose('none'), choose('whole')]);
  expect(shown()).toEqual(['whole', undefined]);
  const both = [choose('half'), choose('none')];
  expect(shown()).toEqual(['whole', PLATE_TEXTS.busy]);
  await Promise.all(both);
  expect(shown()).toEqual(['half', undefined]);
});

test('a plate for a project that was left changes nothing', async () => {
  const { editor, choose, shown } = start();
  const choosing = choose('none');
  editor.open({ ...sampleProject, id: 'other' });
  await choosing;
  expect(shown()).toEqual(['whole', undefined]);
});

test.each([
  ['model', 'hash-mismatch', PLATE_TEXTS.noModel],
  ['model', 'insufficient-disk', reasonText('space')],
  ['failed', 'encode 1: Error writing trailer: No space left on device', reasonText('space')],
  ['failed', 'worker SIGKILL', PLATE_TEXTS.failed],
])('after "%s" (%s) the music stays, and a sentence tells why', async (reason, detail, text) => {
  const { choose, shown } = start({ ok: false, reason, detail });
  await choose('none');
  expect(shown()).toEqual(['whole', text]);
});
