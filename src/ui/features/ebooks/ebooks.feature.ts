import { BookOpen } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  screens: [
    {
      // The place's `id` opens a book ("views") or one of its chapters ("views/02-swipe").
      id: 'ebooks',
      order: 305,
      row: { name: '전자책', icon: BookOpen, help: '제목, 조회수, 저작권, 진단을 다룬 책 네 권' },
      view: async () => (await import('./ebook-screen.tsx')).EbookScreen,
    },
  ],
};
