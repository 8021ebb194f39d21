/*
 * Puts the request box under the stage, lists it in the command palette, and registers an intent
 * for each kind of step. `sayMissLines` looks up an intent's `tabs` by its id to suggest where a
 * failed step can be done by hand. The code behind the box and the intents is imported only when
 * `view` or `load` is called.
 */
import type { SAY_RUNNERS } from '#editing/say/say-runners.ts';
import type { Feature, Intent } from '#ui/places/feature.ts';
import { SAY_TEXTS } from './ko-say.ts';

/** Tabs in which the user can do the same by hand. */
const TABS: Record<keyof typeof SAY_RUNNERS, string[]> = {
  'trim-edge': [],
  'range-cut': [],
  speed: ['speed'],
  'source-rotate': ['layout'],
  'title-show': ['title'],
  'title-set': ['title'],
  'title-replace': ['title'],
  'title-size': ['title'],
  'caption-size': ['caption'],
  'caption-move': ['caption'],
  'caption-show': ['caption'],
  noise: ['audio'],
  'source-volume': ['audio'],
  'bgm-volume': ['audio'],
  'bgm-remove': ['audio'],
  'sfx-volume': ['audio'],
  'sound-level': ['audio'],
};

/**
 * `Object.keys` returns plain strings, hence the cast. The `Record` type of `TABS` requires an
 * entry for each runner, so a new runner doesn't compile until its tabs are given here.
 */
const intents = (Object.keys(TABS) as (keyof typeof TABS)[]).map(
  (id) =>
    ({
      id,
      order: 0,
      tabs: TABS[id],
      load: async () => (await import('#editing/say/say-runners.ts')).SAY_RUNNERS[id],
    }) as Intent,
);

export const feature: Feature = {
  parts: [
    { id: 'say', order: 100, slot: 'under-stage', view: async () => (await import('./say-box.tsx')).SayBox },
  ],
  controls: [
    {
      id: 'say',
      order: 305,
      name: SAY_TEXTS.name,
      group: 'edit',
      aliases: ['요청', '명령', '부탁', 'say'],
      keys: ['/'],
    },
  ],
  intents: [
    ...intents,
    {
      id: 'pause-cut',
      order: 0,
      tabs: ['speed'],
      load: async () => (await import('./cut-silence.ts')).cutPauses,
    },
    {
      id: 'filler-cut',
      order: 0,
      tabs: ['script'],
      load: async () => (await import('./cut-silence.ts')).cutFillers,
    },
  ],
};
