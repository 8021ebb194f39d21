import { Clapperboard } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';
import { OVERLAY_ORDER } from '#ui/places/stage-parts.ts';
import { CARD_TEXTS } from './ko-clip.ts';

const cards = () => import('./card-sections.tsx');
const film = () => import('./film-sections.tsx');

export const feature: Feature = {
  tabs: [
    {
      id: 'clip',
      order: 1400,
      name: '마무리',
      icon: Clapperboard,
      aliases: ['클립', '표지', '끝 화면', '엔딩', '썸네일', '브랜드', '로고', '채널 이름'],
      tour: [{ target: '[data-still="cover"]', text: CARD_TEXTS.tour }],
    },
  ],
  sections: [
    { id: 'cover', tab: 'clip', order: 100, view: async () => (await cards()).CoverSection },
    {
      id: 'ending',
      tab: 'clip',
      order: 200,
      aliases: ['인사', '연락처', '전화번호'],
      view: async () => (await cards()).EndingSection,
    },
    { id: 'thumbnail', tab: 'clip', order: 300, view: async () => (await cards()).ThumbnailSection },
    {
      id: 'brand',
      tab: 'clip',
      order: 400,
      view: async () => (await import('./brand-section.tsx')).BrandSection,
    },
    {
      id: 'turn',
      tab: 'layout',
      order: 500,
      aliases: ['회전', '돌리기', '뒤집기', '좌우 반전', '거울', 'rotate', 'mirror'],
      view: async () => (await film()).TurnSection,
    },
    {
      id: 'end-fade',
      tab: 'clip',
      order: 500,
      aliases: ['서서히 어두워지기', '페이드 아웃'],
      view: async () => (await film()).EndFadeSection,
    },
  ],
  overlays: [
    {
      id: 'film-cards',
      order: OVERLAY_ORDER.cards,
      view: async () => (await import('./film-cards.tsx')).FilmCards,
    },
  ],
  parts: [
    { id: 'film-quality', slot: 'export-menu', order: 100, view: async () => (await film()).FilmQuality },
  ],
};
