import { Captions } from 'lucide-react';
import { LETTER_ALIASES } from '#ui/editor/controls/ko-editor.ts';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  tabs: [
    {
      id: 'caption',
      order: 400,
      name: '자막',
      icon: Captions,
      aliases: [
        '글자',
        '서브타이틀',
        ...LETTER_ALIASES,
        '바탕',
        '강조',
        '움직임',
        '노래방',
        '줄 수',
        'caption',
        'subtitle',
      ],
      tour: [
        {
          target: '[data-help-spot="caption-card"]',
          text: '하나를 누르면 모든 자막이 그 모양으로 바뀌어요.',
        },
      ],
      view: async () => (await import('./caption-panel.tsx')).CaptionPanel,
    },
  ],
};
