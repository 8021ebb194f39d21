/*
 * Checks how a swap's result gets into the project and when the core is told about it. A result
 * arrives either as a stored landing, which followSwaps reads on opening, or as the answer to
 * swapScene. The fingerprint given to open decides its fate: "old" is the reel it was made from,
 * "new" the reel it brings, and another one makes it unfit.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SwapResult } from '#shared/scratch/swap.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { auth } from '#ui/account/auth-store.ts';
import { activity } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { PLAN } from '../ko-scratch.ts';
import { reviewStore } from '../review-store.ts';
import { followSwaps, readScenes, swapScene, swapView } from './swap-flow.ts';

const SCENES = [0, 2].map((start) => ({ start, end: start + 2, voiceAt: start }));
/**
 * Both scenes of the result get these facts, and so the same file.
 */
const FACTS = { want: 'image', got: 'image', file: 'b.png', videoSeconds: null } as const;
const LANDING = {
  key: 'land-1',
  scene: 1,
  image: 'b.png',
  motion: 1,
  base: 'old',
  build: {
    file: { path: '/new.mp4', name: 'new.mp4', playbackUrl: '', mediaInfo: null },
    fingerprint: 'new',
    reel: { scenes: SCENES },
    words: [],
  },
  sceneFacts: [FACTS, FACTS],
  plan: { template: 'story', scenes: [{ text: '' }, { text: '' }] },
  language: 'ko',
} as unknown as SwapResult;

/**
 * Opens a made project with a stubbed core. The returned source is the object in the project, so
 * toBe can show that nothing was put in, and leave lets a test close the project early.
 */
function open(fingerprint: string, landing?: SwapResult) {
  const core = {
    scenes: vi.fn(async () => ({ ok: true, landing })),
    swap: vi.fn<() => Promise<object>>(),
    swapLanded: vi.fn(async () => ({ ok: true })),
    onSwapProgress: () => () => {},
  };
  vi.stubGlobal('qxDesktop', { shorts: { scratch: core } });
  const scenes = SCENES.map(({ start, end }) => ({ start, end, pick: 'photo' }));
  const source = { ...sampleProject.source!, fingerprint, scratch: { template: 'story', ai: false, scenes } };
  editor.open({ ...sampleProject, source });
  const leave = followSwaps(sampleProject.id);
  onTestFinished(leave);
  return { core, source, leave };
}

const notes = () => reviewStore.get().byProject[sampleProject.id];

test('a parked result is one undo step, and the core hears of it only when the project is saved', async () => {
  // Holds land at allSaved, so that the state between putting in and confirming can be looked at.
  activity.set({ isSaving: true });
  const { core, source } = open('old', LANDING);
  await vi.waitUntil(() => swapView.get().work?.phase === 'save');
  expect(editor.get().project.source).toEqual({
    ...source,
    path: '/new.mp4',
    name: 'new.mp4',
    playbackUrl: '',
    fingerprint: 'new',
    version: 'new',
    scratch: {
      template: 'story',
      ai: true,
      scenes: [source.scratch.scenes[0], { start: 2, end: 4, pick: 'image', image: 'b.png', motion: 1 }],
    },
  });
  // The index counts from 0, so this is the second scene, the one that was replaced.
  expect(notes()).toMatchObject([{ scene: 1, kinds: ['repeat'] }]);
  expect(core.swapLanded).not.toHaveBeenCalled();

  // The undo happens before saving ends. The fingerprint is "old" again, and the notes kept for
  // it, none here, come back.
  editor.undo();
  activity.set({ isSaving: false });
  await vi.waitUntil(() => !swapView.get().work);
  // The core still returns the result, as after a confirmation that it couldn't store.
  await readScenes();
  // The project again has the base of the result, so without the key in taken the result would be
  // put in a second time and the undo lost.
  expect([editor.get().project.source, notes()]).toEqual([source, undefined]);
  expect(core.swapLanded.mock.calls).toMatchObject([[{ key: 'land-1', applied: true }]]);
});

// In the first case putIn finds the new fingerprint and reports success without a dispatch; in the
// second neither fingerprint fits. The core is answered both times.
test.each([
  ['has been put in before', 'new', true],
  ['was made from another reel', 'third', false],
])('a result that %s leaves the project alone', async (_, fingerprint, applied) => {
  const { core, source } = open(fingerprint, LANDING);
  await vi.waitFor(() => expect(core.swapLanded.mock.calls).toMatchObject([[{ applied }]]));
  expect(editor.get().project.source).toBe(source);
});

test('a picture that was ordered with an earlier wish is put in, and the new wish isn’t taken for fulfilled', async () => {
  const { core } = open('old');
  core.swap.mockResolvedValue({ ok: true, isEarlier: true, ...LANDING });
  // A way other than "other" goes through signedCall, so the test needs a signed-in user.
  auth.set({ state: { signedIn: true } as never });
  // The picture is put in all the same; false makes the panel keep the typed wish.
  expect(await swapScene({ way: 'new', scene: 1, ask: '더 가까이에서' })).toBe(false);
  expect(editor.get().project.source!.fingerprint).toBe('new');
  expect(swapView.get().outcome).toEqual({ text: PLAN.earlierPicture });
});

test('an answer that comes after the editor was left stays parked', async () => {
  const { core, source, leave } = open('old');
  core.swap.mockImplementation(async () => {
    // Leaving clears the visit while the request runs, so swapScene returns before land and the
    // core keeps the result.
    leave();
    return { ok: true, ...LANDING };
  });
  expect(await swapScene({ way: 'other', scene: 1, file: 'b.png' })).toBe(false);
  expect(editor.get().project.source).toBe(source);
  expect(core.swapLanded).not.toHaveBeenCalled();
});
