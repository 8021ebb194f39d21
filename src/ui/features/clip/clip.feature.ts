import { Clapperboard } from 'lucide-react';
import { editor } from '#ui/editor/editor-store.ts';
import { setDesign } from '#ui/features/looks/edit-look.ts';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import type { Feature } from '#ui/places/feature.ts';
import { CARD_TEXTS, VOICE_TEXTS } from './ko-clip.ts';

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
    { id: 'ending', tab: 'clip', order: 200, view: async () => (await cards()).EndingSection },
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
      id: 'voice',
      tab: 'audio',
      order: 100,
      aliases: ['목소리', '잡음', '소음', '노이즈', 'noise'],
      view: async () => (await film()).VoiceSection,
    },
    {
      id: 'film',
      tab: 'clip',
      order: 600,
      aliases: ['화질', '해상도', '1080p', '4k', '페이드 아웃', 'quality'],
      view: async () => (await film()).FilmSection,
    },
  ],
  controls: [
    {
      id: 'soundClean',
      order: 340,
      name: VOICE_TEXTS.clean,
      group: 'edit',
      aliases: ['소리 정리', '소음', '노이즈', '목소리', 'noise'],
      why: ({ project, clip }) => {
        if (project.source?.silent) return reasonText('no-audio');
        return clip?.design.voiceEnhance === 'clean' ? VOICE_TEXTS.isClean : null;
      },
      run: () => setDesign({ voiceEnhance: 'clean' }) && editor.say(VOICE_TEXTS.cleaned, { undo: true }),
    },
  ],
};
