// The typed channels of the church edition. Each room declares its own and joins them here with `&`.
import type { HubRequests } from './hub/requests.ts';
import type { ChurchThumbPushes, ChurchThumbRequests } from './thumbs/requests.ts';

export type ChurchRequests = HubRequests & ChurchThumbRequests;

export type ChurchPushes = ChurchThumbPushes;
