import type { Feature } from '#ui/places/feature.ts';
import { followJobs } from './job-store.ts';

export const feature: Feature = {
  startUp: [{ id: 'jobs', order: 100, run: () => globalThis.qxDesktop && followJobs(globalThis.qxDesktop) }],
};
