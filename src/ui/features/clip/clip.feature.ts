import { Clapperboard } from 'lucide-react';
import { editor } from '#ui/editor/editor-store.ts';
import { setDesign } from '#ui/features/looks/edit-look.ts';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import type { Feature } from '#ui/places/feature.ts';
import { CARD_TEXTS, FILM_TEXTS } from './ko-clip.ts';

const cards = () => import('./card-sections.tsx');
const film = () => import('./film-sections.tsx');

export const feature: Feature = {
  tabs: [
    {
      id: 'clip',
      order: 1400,
      name: '마무리',
      icon: Clapperboard,
      aliases: ['클립', '표지', '끝 화면', '엔딩', '썸네일', '브랜드', '채널 이름', '회전', '뒤집기', '화질'],
      tour: [{ target: '[data-still="cover"]', text: CARD_TEXTS.tour }],
    },
  ],
  sections: [
    { id: 'cover', tab: 'clip', order: 100, view: async () => (await cards()).CoverSection },
    { id: 'ending', tab: 'clip', order: 200, view: async () => (await cards()).EndingSection },
    { id: 'thumbnail', tab: 'clip', order: 300, view: async () => (await cards()).ThumbnailSection },
    {
      id: 'brand',
      tab: 'clip',
      order: 400,
      view: async () => (await import('./brand-section.tsx')).BrandSection,
    },
    { id: 'turn', tab: 'clip', order: 500, view: async () => (await film()).TurnSection },
    { id: 'turn-in-frame', tab: 'layout', order: 500, view: async () => (await film()).TurnSection },
    { id: 'film', tab: 'clip', order: 600, view: async () => (await film()).FilmSection },
  ],
  controls: [
    {
      id: 'soundClean',
      order: 340,
      name: FILM_TEXTS.clean,
      group: 'edit',
      aliases: ['소리 정리', '소음', '노이즈', '목소리', 'noise'],
      why: ({ project, clip }) => {
        if (project.source?.silent) return reasonText('no-audio');
        return clip?.design.voiceEnhance === 'clean' ? FILM_TEXTS.isClean : null;
      },
      run: () => setDesign({ voiceEnhance: 'clean' }) && editor.say(FILM_TEXTS.cleaned, { undo: true }),
    },
  ],
};
