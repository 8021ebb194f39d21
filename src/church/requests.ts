// Collects the typed channels of the church edition. Each part declares its own, and they are joined here with `&`.
import type { DramaPushes, DramaRequests } from './drama/requests.ts';
import type { HubRequests } from './hub/requests.ts';
import type { LibraryPushes, LibraryRequests } from './library/requests.ts';
import type { ChurchPhotoPushes, ChurchPhotoRequests } from './photo/requests.ts';
import type { SermonPushes, SermonRequests } from './sermon/requests.ts';
import type { SongPushes, SongRequests } from './songs/requests.ts';
import type { ChurchThumbPushes, ChurchThumbRequests } from './thumbs/requests.ts';
import type { WorshipRequests } from './worship/requests.ts';

export type ChurchRequests = DramaRequests &
  HubRequests &
  LibraryRequests &
  SongRequests &
  SermonRequests &
  ChurchThumbRequests &
  WorshipRequests &
  ChurchPhotoRequests;

export type ChurchPushes = LibraryPushes &
  DramaPushes &
  SongPushes &
  SermonPushes &
  ChurchThumbPushes &
  ChurchPhotoPushes;
