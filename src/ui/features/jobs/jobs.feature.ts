import type { Feature } from '#ui/places/feature.ts';
import { followJobs } from './job-store.ts';

export const feature: Feature = {
  dialogs: [{ id: 'quit', order: 310, view: async () => (await import('./quit-question.tsx')).QuitQuestion }],
  startUp: [{ id: 'jobs', order: 100, run: () => globalThis.qxDesktop && followJobs(globalThis.qxDesktop) }],
};
