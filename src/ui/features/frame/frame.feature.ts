import { Crop } from 'lucide-react';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { PAINT_ORDER } from '#ui/places/stage-parts.ts';
import { NEW_CLIP_ORDER, RENDER_ORDER } from '#ui/places/steps.ts';
import { queuedTalk } from './faces/queued-talk.ts';

export const feature: Feature = {
  tabs: [
    {
      id: 'layout',
      order: 500,
      name: '화면',
      icon: Crop,
      aliases: [
        '구도',
        '비율',
        '가로',
        '세로',
        '정사각형',
        '9:16',
        '16:9',
        '1:1',
        '확대',
        '배경',
        '레이아웃',
        '카드',
        '얼굴',
        '두 화면',
        '두 사람',
        '위아래로',
        '흐리게',
        '흑백',
        '검은 띠',
        '여백',
        '빈 곳',
        '파형',
        'layout',
        'aspect',
        'zoom',
      ],
      view: async () => (await import('./frame-panel.tsx')).VideoPlacePanel,
    },
  ],
  parts: [
    {
      id: 'auto-frame',
      slot: 'under-stage',
      order: 55,
      view: async () => (await import('./auto-frame.ts')).AutoFrame,
    },
    {
      id: 'upright',
      slot: 'under-stage',
      order: 50,
      view: async () => (await import('./faces/upright-notice.tsx')).UprightNotice,
    },
    {
      id: 'queued-talk',
      slot: 'stage-notes',
      order: 120,
      when: selected(queuedTalk, ({ isRunning }) => isRunning),
      view: async () => (await import('./faces/face-sections.tsx')).QueuedTalkRow,
    },
  ],
  renderSteps: [
    {
      id: 'frame-people',
      order: RENDER_ORDER.frame,
      pictureOnly: true,
      load: async () => (await import('./auto-frame.ts')).framePeople,
    },
  ],
  newClipSteps: [
    {
      id: 'talk',
      order: NEW_CLIP_ORDER.talk,
      load: async () => (await import('./faces/open-actions.ts')).talkStep,
    },
  ],
  painters: [
    {
      id: 'person-blur',
      order: PAINT_ORDER.picture,
      load: async () => (await import('./paint/person-painter.ts')).createPersonPainter,
    },
    {
      id: 'sound-wave',
      order: PAINT_ORDER.picture + 50,
      load: async () => (await import('./paint/wave-painter.ts')).createWavePainter,
    },
    {
      id: 'brand-mark',
      order: PAINT_ORDER.marks,
      load: async () => (await import('./paint/mark-painter.ts')).createMarkPainter,
    },
  ],
};
