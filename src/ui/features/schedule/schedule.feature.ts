import { CalendarDays } from 'lucide-react';
import { mayHaveServer } from '#ui/account/auth-store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { go } from '#ui/places/place.ts';
import { CALENDAR_COPY } from './ko-schedule.ts';

export const feature: Feature = {
  screens: [
    {
      id: 'schedule',
      order: 165,
      when: mayHaveServer,
      pageClass: 'page-schedule',
      row: { name: CALENDAR_COPY.title, icon: CalendarDays, help: CALENDAR_COPY.help },
      view: async () => (await import('./schedule-calendar.tsx')).ScheduleCalendar,
    },
  ],
  noticeTargets: [{ id: 'schedule', order: 300, open: ({ id }) => go({ screen: 'schedule', id }) }],
};
