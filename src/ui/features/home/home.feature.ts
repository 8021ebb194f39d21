import { FoldHorizontal, House } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';
import { preload, preloadSlots } from '#ui/places/placed.tsx';
import { registered } from '#ui/places/register.ts';
import { EndToast } from './end-toast.tsx';
import { AutoDraftLine, FfmpegLine, UpdateNotice, WatchLine } from './home-lines-view.tsx';
import { HomeScreen } from './home-screen.tsx';
import { intake, projectList } from './home-store.ts';
import { HOME, LONG_HOME } from './ko-home.ts';
import { NewProjectToast, OthersToast, openNoticedProject, UnopenedToast } from './project-notice.tsx';

// Loaded immediately, because the page starts with these screens.
export const feature: Feature = {
  screens: [
    {
      id: 'home',
      order: 100,
      pageClass: 'page-tools',
      row: { name: HOME.row, icon: House },
      view: async () => HomeScreen,
    },
    {
      id: 'longform',
      order: 120,
      pageClass: 'page-tools',
      row: { name: LONG_HOME.row, icon: FoldHorizontal, help: LONG_HOME.help },
      view: async () => (await import('./long-screen.tsx')).LongScreen,
    },
  ],
  startUp: [{ id: 'home', order: 150, holdsPicture: true, run: readHome }],
  homeLines: [
    { id: 'watch', order: 100, view: async () => WatchLine },
    { id: 'auto-draft', order: 200, view: async () => AutoDraftLine },
    { id: 'ffmpeg', order: 290, view: async () => FfmpegLine },
    { id: 'update', order: 300, view: async () => UpdateNotice },
  ],
  noticeTargets: [{ id: 'project', order: 100, open: openNoticedProject }],
  dialogs: [
    { id: 'new-project', order: 120, view: async () => NewProjectToast },
    { id: 'other-files', order: 115, view: async () => OthersToast },
    { id: 'unopened', order: 110, view: async () => UnopenedToast },
    { id: 'job-end', order: 100, view: async () => EndToast },
  ],
};

async function readHome() {
  const lines = registered('homeLines').map(({ view }) => preload(view));
  const slots = preloadSlots('home-head', 'home-top', 'home-intake', 'intake-card', 'home-tiles');
  // Loaded before the first picture, because a fallback font would have other widths.
  const font = document.fonts.load('1em "Pretendard Variable"');
  await Promise.all([font, projectList.refresh(), intake.readLinks(), slots, ...lines]);
}
