/*
 * Describes the settings screen to the app: its menu row, its page and a notice target that opens
 * it.
 */
import { Settings } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';
import { go } from '#ui/places/place.ts';
import { ACCOUNT } from './ko-account.ts';

export const feature: Feature = {
  screens: [
    {
      id: 'account',
      order: 390,
      pageClass: 'page-account',
      row: { name: ACCOUNT.title, icon: Settings },
      // The import runs when the view is asked for, so the screen's code isn't loaded before.
      view: async () => (await import('./account-screen.tsx')).AccountScreen,
    },
  ],
  noticeTargets: [{ id: 'account', order: 120, open: () => go({ screen: 'account' }) }],
};
