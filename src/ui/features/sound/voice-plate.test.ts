/*
 * Checks that a clip's music choice changes only after the separation has answered, and that a
 * failure leaves a sentence instead. Each test gets its own editor and voice plates from `start`,
 * with a faked voice service and faked files behind them. `choose` acts on the clip that is open
 * at that moment, and `shown` reads its choice together with the message.
 */
import { expect, test, vi } from 'vitest';
import type { Project } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { createProjectChanges } from '#ui/editor/project/change-project.ts';
import { createEditor } from '#ui/editor/project/editor-store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { PLATE_TEXTS } from './ko-sound.ts';
import { createVoicePlates, MUSIC_DESIGNS, type MusicChoice, musicChoiceOf } from './voice-plate.ts';

function start(answer: object = { ok: true }) {
  const editor = createEditor();
  editor.open(sampleProject);
  const voice = { onProgress: () => () => {}, separate: async () => answer };
  const files = {
    load: async () => ({ ok: true, project: sampleProject }),
    save: vi.fn(async (_: { project: unknown }) => ({ ok: true })),
  };
  const { changeProject: change } = createProjectChanges(editor, () => files as never);
  const plates = createVoicePlates(editor, change, () => voice as never);
  return {
    editor,
    // The first clip's design in each saved project, in the order of saving.
    saved: () => files.save.mock.calls.map(([{ project }]) => (project as Project).clips[0]!.design),
    choose: (choice: MusicChoice) =>
      plates.setDesignWithVoicePlate(editor.get().clip!, MUSIC_DESIGNS[choice]),
    shown: () => [musicChoiceOf(editor.get().clip!.design), plates.get().line?.text],
  };
}

test('a choice holds once its plate is made; another one meanwhile is refused, or takes it back', async () => {
  const { choose, shown } = start();
  // 'none' waits for its separation, while 'whole' needs none and is noted as the latest choice at
  // once. The late answer then finds another choice and changes nothing.
  await Promise.all([choose('none'), choose('whole')]);
  expect(shown()).toEqual(['whole', undefined]);
  // 'half' runs up to its first wait before 'none' is called, so 'none' is refused and 'half'
  // still takes effect.
  const both = [choose('half'), choose('none')];
  expect(shown()).toEqual(['whole', PLATE_TEXTS.busy]);
  await Promise.all(both);
  expect(shown()).toEqual(['half', undefined]);
});

test('the music is also taken out of a clip whose project was left', async () => {
  const { editor, choose, shown, saved } = start();
  const choosing = choose('none');
  // The same clips under another project id: the open clip has to stay as it is, and the change
  // has to arrive in the saved files.
  editor.open({ ...sampleProject, id: 'other' });
  await choosing;
  expect(shown()).toEqual(['whole', undefined]);
  expect(saved()).toMatchObject([{ removeMusic: true }]);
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
