import { ImagePlay, Images } from 'lucide-react';
import { isChurch } from '#shared/edition.ts';
import { onUserChange } from '#ui/account/auth-store.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { RENDER_ORDER } from '#ui/places/steps.ts';
import { madeNews } from './made-news.ts';
import { cardWork } from './swap/card-work.ts';

const isMade = selected(editor, ({ project }) => project.source?.scratch !== undefined);

/** The server forgets scripts and pictures after a day, and the user may not come back to the page by then. */
const fetchWhatWasOrdered = () =>
  onUserChange(async ({ signedIn }) => {
    if (!signedIn) return;
    const [{ restorePage }, { showOwnFilm }, { fetchLost }, { fetchLostPlans }] = await Promise.all([
      import('./flow/kept-page.ts'),
      import('./flow/run-flow.ts'),
      import('./flow/scene-previews.ts'),
      import('./flow/ask-plan.ts'),
    ]);
    // The screen tells when the page can't be read.
    const isRead = await restorePage().then(
      () => true,
      () => false,
    );
    if (!isRead) return;
    void showOwnFilm();
    // The church edition draws no pictures before the film.
    if (!isChurch()) fetchLost();
    fetchLostPlans();
  });

export const feature: Feature = {
  screens: [
    {
      id: 'scratch',
      order: 110,
      // This screen has no condition. Without a server it explains what is missing, and pictures of finished videos can
      // still be replaced.
      pageClass: 'page-scratch',
      row: { name: '영상 없이 만들기', icon: ImagePlay, help: '주제, 링크, 문서, 사진으로 쇼츠를 만들어요' },
      async view() {
        const [{ ScratchPage }, { restorePage }] = await Promise.all([
          import('./views/scratch-page.tsx'),
          import('./flow/kept-page.ts'),
        ]);
        await restorePage();
        return ScratchPage;
      },
    },
  ],
  startUp: [{ id: 'scratch-pictures', order: 411, waits: 'idle', run: fetchWhatWasOrdered }],
  tabs: [
    {
      id: 'scene',
      order: 140,
      name: '장면',
      icon: Images,
      aliases: ['그림 바꾸기', '새로 그리기', '장면 바꾸기'],
      when: isMade,
      view: async () => (await import('./swap/scene-panel.tsx')).ScenePanel,
    },
  ],
  editRules: [
    {
      id: 'scratch-slides',
      order: 200,
      load: async () => (await import('#editing/scratch/made/left-out-slides.ts')).leaveOutSlides,
    },
    {
      id: 'scratch-places',
      order: 210,
      load: async () => (await import('#editing/scratch/made/follow-places.ts')).followPlaces,
    },
    {
      id: 'scratch-frame',
      order: 220,
      load: async () => (await import('#editing/scratch/made/follow-frame.ts')).followFrame,
    },
  ],
  renderSteps: [
    {
      id: 'scratch-cards',
      order: RENDER_ORDER.source,
      pictureOnly: true,
      load: async () => (await import('./swap/scene-cards.ts')).renewCards,
    },
  ],
  parts: [
    {
      id: 'scratch-swaps',
      slot: 'editor',
      order: 140,
      when: isMade,
      view: async () => (await import('./swap/swap-follower.tsx')).SwapFollower,
    },
    {
      id: 'scratch-cards',
      slot: 'stage-notes',
      order: 140,
      when: selected(cardWork, ({ percent }) => percent !== null),
      view: async () => (await import('./swap/card-row.tsx')).CardRow,
    },
    {
      id: 'scratch-voice',
      slot: 'stage-notes',
      order: 150,
      when: isMade,
      view: async () => (await import('./swap/voice-row.tsx')).VoiceRow,
    },
  ],
  dialogs: [
    {
      id: 'scratch-made',
      order: 120,
      when: selected(madeNews, ({ news }) => news !== null),
      view: async () => (await import('./views/made-toast.tsx')).MadeToast,
    },
  ],
};
