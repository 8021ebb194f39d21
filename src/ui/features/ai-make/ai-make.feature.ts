import { WandSparkles } from 'lucide-react';
import { onUserChange } from '#ui/account/auth-store.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { aiMake, askAgain, readAiFeatures, showMadeBy } from './ai-store.ts';

const when = selected(aiMake, ({ wasOffered }) => wasOffered);

function watchAiOffer(): void {
  globalThis.qxDesktop?.shorts.ai.onReceived(async (received) =>
    (await import('./make-runner.ts')).takeReceived(received),
  );
  onUserChange(({ email }) => {
    showMadeBy(email ?? '');
    void readAiFeatures();
  });
  for (const event of ['focus', 'online']) addEventListener(event, askAgain);
}

export const feature: Feature = {
  tabs: [
    {
      id: 'ai',
      order: 1200,
      when,
      name: 'AI',
      icon: WandSparkles,
      aliases: [
        'AI로 만들기',
        '그림 만들기',
        '영상 만들기',
        '배경음 만들기',
        '효과음 만들기',
        '스티커 만들기',
      ],
      view: async () => (await import('./ai-tab.tsx')).AiTab,
    },
  ],
  screens: [
    {
      id: 'assets',
      order: 230,
      when,
      pageClass: 'page-assets',
      row: { name: '재료 만들기', icon: WandSparkles, help: '그림, 영상, 소리를 AI로 만들어요' },
      view: async () => (await import('./assets-screen.tsx')).AssetsScreen,
    },
  ],
  startUp: [{ id: 'ai-jobs', order: 400, run: watchAiOffer }],
};
