/*
 * Registers all that the sound feature adds to the editor: its tab, two lanes, a row below the
 * stage, the stage music, a control and an intent. Views and players are imported when they are
 * first asked for, so only the small modules above load with the registration. The conditions and
 * heights are evaluated without loading them.
 */
import { Music } from 'lucide-react';
import { setDesign } from '#ui/editor/looks/edit-look.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { selected } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { Feature } from '#ui/places/feature.ts';
import { VOICE_TEXTS } from './ko-sound.ts';
import { SOUND_WORDS, showFoundSound } from './sound-view.ts';

const LANE_PX = 24;

export const feature: Feature = {
  tabs: [
    {
      id: 'audio',
      order: 570,
      name: '소리',
      icon: Music,
      aliases: Object.values(SOUND_WORDS).flat(),
      onFound: showFoundSound,
      view: async () => (await import('./sound-panel.tsx')).SoundPanel,
    },
  ],
  lanes: [
    {
      id: 'music',
      order: 400,
      name: '음악',
      // Without music the lane takes no height.
      height: ({ clip }) => (clip?.design.bgm ? LANE_PX : 0),
      view: async () => (await import('./sound-lanes.tsx')).MusicLane,
    },
    {
      id: 'effects',
      order: 410,
      name: '효과음',
      // An empty list of effects counts like a missing one.
      height: ({ clip }) => (clip?.design.sfx?.length ? LANE_PX : 0),
      view: async () => (await import('./sound-lanes.tsx')).EffectLane,
    },
  ],
  parts: [
    {
      id: 'voice-plate',
      order: 110,
      slot: 'stage-notes',
      when: selected(editor, ({ clip }) => Boolean(clip?.design.removeMusic || clip?.design.musicLevel)),
      view: async () => (await import('./plate-views.tsx')).PlateRow,
    },
  ],
  sounds: [
    { id: 'music', order: 200, load: async () => (await import('./stage-music.ts')).createStageMusic },
  ],
  controls: [
    {
      id: 'soundClean',
      order: 340,
      name: VOICE_TEXTS.clean,
      group: 'edit',
      aliases: ['소리 정리', '소음', '노이즈', '목소리', 'noise'],
      // Gives the reason why the control has nothing to do, or null if it can run. A silent source
      // comes first, because cleaning has nothing to work on there whatever the design says.
      why: ({ project, clip }) => {
        if (project.source?.silent) return reasonText('no-audio');
        return clip?.design.voiceEnhance === 'clean' ? VOICE_TEXTS.isClean : null;
      },
      // The message with its undo appears only if `setDesign` reports success.
      run: () => setDesign({ voiceEnhance: 'clean' }) && editor.say(VOICE_TEXTS.cleaned, { undo: true }),
    },
  ],
  intents: [
    {
      id: 'bgm-add',
      order: 0,
      tabs: ['audio'],
      load: async () => (await import('./auto-music.ts')).addMusic,
    },
  ],
};
