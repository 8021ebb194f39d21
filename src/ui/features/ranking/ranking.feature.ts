import type { Feature } from '#ui/places/feature.ts';
import { rankingDialog } from './ranking-state.ts';

export const feature: Feature = {
  parts: [
    {
      id: 'ranking-button',
      order: 100,
      slot: 'pick-foot',
      view: async () => (await import('./ranking-views.tsx')).RankingButton,
    },
    {
      id: 'ranking-dialog',
      order: 500,
      slot: 'editor',
      when: { get: () => rankingDialog.get().isOpen, subscribe: rankingDialog.subscribe },
      view: async () => (await import('./ranking-views.tsx')).EditorRanking,
    },
  ],
  controls: [
    {
      id: 'rankShorts',
      order: 900,
      name: '순위 영상 만들기',
      group: 'make',
      aliases: ['랭킹', '베스트', 'top', 'ranking'],
      why: ({ project }) => (project.source ? null : '원본 영상이 없어요'),
      run: () => rankingDialog.set({ isOpen: true }),
    },
  ],
};
