import { expect, test } from 'vitest';
import type { SwapState } from '#shared/scratch/swap.ts';
import { SWAP_FAILURES, SWAP_TEXTS } from './ko-swap.ts';
import { swapPanelOf } from './swap-panel.ts';

const [A, B] = ['a.png', 'b.png'].map((file) => ({ file, thumb: file[0]! }));
const VIDEO = { start: 'a.png', model: 'still', note: '빠르게' };
const MADE = { ...VIDEO, file: 'new.mp4', used: true as const };
const ofFilm = (start: string) => ({ ...MADE, start, file: 'own.mp4' });

interface Case extends Partial<SwapState> {
  entry?: Partial<SwapState['scenes'][number]>;
  image?: string;
  model?: string;
  wish?: string;
}

test.each<[Case, object]>([
  [{}, { choices: [B], redrawText: SWAP_TEXTS.draw, videoText: SWAP_TEXTS.video }],
  [{ image: 'b.png' }, { choices: [A] }],
  [
    { images: [A!], redraw: false },
    { otherWhy: SWAP_TEXTS.noOther, redrawText: undefined },
  ],
  [{ entry: { got: 'card', file: null } }, { choices: [A, B], videoText: undefined }],
  [{ expired: true, full: true }, { redrawWhy: SWAP_FAILURES.expired }],
  [
    { expired: true, entry: { pending: 'unsure' } },
    { redrawText: SWAP_TEXTS.draw, redrawWhy: undefined },
  ],
  [
    { full: true, entry: { pending: 'sure' } },
    { redrawText: SWAP_TEXTS.fetch, redrawWhy: undefined },
  ],
  [
    { entry: { got: 'video', file: 'own.mp4', videos: [ofFilm('b.png')] } },
    { videoOnly: true, choices: [A, B], videoText: SWAP_TEXTS.videoAgain },
  ],
  [
    { entry: { got: 'video', file: 'own.mp4' } },
    { videoText: undefined, noneWhy: SWAP_FAILURES.nostart, choices: [A, B] },
  ],
  [
    { entry: { got: 'video', file: 'own.mp4', thumb: 'p', videos: [ofFilm('photo.png')] } },
    { choices: [A, B, { file: 'photo.png', thumb: 'p' }] },
  ],
  [{ entry: { videos: [VIDEO] } }, { videoText: SWAP_TEXTS.fetchVideo }],
  [{ entry: { videos: [VIDEO] }, wish: '느리게' }, { videoText: SWAP_TEXTS.video }],
  [{ entry: { videos: [VIDEO] }, image: 'b.png' }, { videoText: SWAP_TEXTS.video }],
  [{ entry: { videos: [MADE, VIDEO] }, image: 'new.mp4' }, { videoText: SWAP_TEXTS.fetchVideo }],
  // The video was undone. The user gets it back, and another one only while the scene shows it.
  [{ entry: { videos: [MADE] } }, { videoText: SWAP_TEXTS.videoBack }],
  // The user gets his own photo back, too.
  [
    { entry: { got: 'photo', file: 'photo.png', thumb: 'p', videos: [MADE] }, image: 'new.mp4' },
    { choices: [A, B, { file: 'photo.png', thumb: 'p' }] },
  ],
  [{ entry: { got: 'photo', file: 'photo.png' }, image: 'photo.png' }, { choices: [A, B] }],
  [{ entry: { videos: [MADE] }, image: 'new.mp4' }, { videoText: SWAP_TEXTS.videoAgain }],
  [
    { entry: { videos: [MADE, { ...MADE, file: 'newer.mp4' }] }, image: 'new.mp4' },
    { videoText: SWAP_TEXTS.videoBack },
  ],
  [
    {
      entry: { got: 'video', file: 'own.mp4', videos: [ofFilm('b.png'), MADE] },
      image: 'new.mp4',
      model: '',
    },
    { videoText: undefined, noneWhy: SWAP_TEXTS.noVideo, choices: [A, B, { file: 'own.mp4', thumb: 'b' }] },
  ],
])('what a scene offers with %j', ({ entry, image, model = 'still', wish, ...more }, offered) => {
  const scenes = [{ got: 'image' as const, file: 'a.png', ...entry }];
  const info = { scenes, images: [A!, B!], expired: false, full: false, redraw: true, ...more };
  const scratch = { template: 'story', ai: true, scenes: [{ start: 0, end: 2, pick: 'image', image }] };
  expect(swapPanelOf(info, scratch, 0, model, wish)).toMatchObject(offered);
});
