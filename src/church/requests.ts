// The typed channels of the church edition. Each room declares its own and joins them here with `&`.
import type { HubRequests } from './hub/requests.ts';

export type ChurchRequests = HubRequests;

export type ChurchPushes = Record<never, never>;
