import { Drama } from 'lucide-react';
import { mayHaveServer } from '#ui/account/auth-store.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { go } from '#ui/places/place.ts';

export const feature: Feature = {
  edition: 'church',
  // A redraw may have been finished while no page was there to give its video to the project.
  startUp: [
    {
      id: 'church-drama',
      order: 410,
      waits: 'idle',
      run: async () => (await import('./runs-store.ts')).reloadRuns(),
    },
  ],
  screens: [
    // The place's project and clip are selected first.
    {
      id: 'church-drama',
      order: 135,
      when: mayHaveServer,
      row: { name: '설교 드라마', icon: Drama, help: '설교 속 이야기를 AI 그림 영상으로 만들어요' },
      tile: { text: '설교 속 이야기를 그림 영상으로 만들어요', needsServer: '드라마 만들기' },
      view: async () => (await import('./drama-screen.tsx')).DramaScreen,
    },
  ],
  controls: [
    {
      id: 'church-drama',
      order: 590,
      // Without a server the drama screen doesn't exist, so nothing may link to it.
      when: mayHaveServer,
      name: '설교 드라마로 만들기',
      group: 'make',
      aliases: ['드라마', 'drama'],
      inExportMenu: true,
      why: ({ project }) => (project.transcript ? null : '말을 글로 옮긴 뒤에 만들 수 있어요'),
      run() {
        const { project, clip } = editor.get();
        go({ screen: 'church-drama', projectId: project.id, clipId: clip?.id });
      },
    },
  ],
};
