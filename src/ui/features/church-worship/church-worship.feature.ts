import { ListMusic, Music4 } from 'lucide-react';
import { onUserChange } from '#ui/account/auth-store.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Control, Feature } from '#ui/places/feature.ts';
import { handTiming } from './hand-timing-store.ts';

const isWorship = selected(editor, ({ project }) => project.clips.some(({ lyrics }) => lyrics));

/**
 * Keys for timing lyrics by hand. They come before other controls but are active only while the user times lines. The
 * lyric sheet handles them.
 */
const handKey = (id: string, name: string, keys: string[]): Control => ({
  id,
  order: 10,
  name,
  keys,
  claimsKey: () => handTiming.get().next !== null,
});

export const feature: Feature = {
  edition: 'church',
  screens: [
    {
      id: 'church-worship',
      order: 131,
      row: { name: '찬양 영상', icon: Music4, help: '찬양 영상에 가사를 입혀요' },
      tile: { text: '여러 카메라를 맞추고 가사를 입혀요', needsServer: 'AI 가사 맞추기' },
      view: async () => (await import('./files-screen.tsx')).FilesScreen,
    },
  ],
  tabs: [
    {
      id: 'lyrics',
      order: 110,
      name: '가사',
      icon: ListMusic,
      aliases: ['찬양', '노래', 'lyrics'],
      when: isWorship,
      view: async () => (await import('./lyric-sheet.tsx')).LyricSheet,
    },
  ],
  parts: [
    {
      id: 'lyrics-arrival',
      slot: 'editor',
      order: 110,
      when: isWorship,
      view: async () => (await import('./arrival.ts')).Arrival,
    },
  ],
  startUp: [
    {
      id: 'ordered-lyrics',
      order: 415,
      waits: 'idle',
      run: () =>
        onUserChange(async ({ signedIn }) => {
          if (signedIn) (await import('./ai-lyrics.ts')).fetchOrderedLyrics();
        }),
    },
  ],
  controls: [
    handKey('lyricBegin', '가사 줄 시작', ['Enter']),
    handKey('lyricRest', '가사 줄 끝', ['⇧Enter']),
    handKey('lyricBack', '가사 한 줄 뒤로', ['⌫']),
    handKey('lyricStop', '가사 맞추기 그만', ['Esc']),
  ],
};
