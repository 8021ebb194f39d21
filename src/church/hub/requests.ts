import type { OkAnswer } from '#shared/answer.ts';
import type { ChurchProfile, SermonDetail, SermonItem } from './server/records.ts';

/** A church's profile, with the local copy of the first church's own mark if it has one. */
export interface ShownProfile extends ChurchProfile {
  markPath: string | null;
  markUrl?: string;
}

export interface ChurchPicture {
  id: string;
  label: string;
  path: string;
  /** WebP files can't be loaded from this address. Their data comes from `thumbRead`. */
  url: string;
}

interface SizedPicture extends ChurchPicture {
  w: number;
  h: number;
}

export interface ChurchPictures {
  backdrops: ChurchPicture[];
  marks: ChurchPicture[];
  stickers: SizedPicture[];
  art: SizedPicture[];
}

export interface TemplateSample {
  path: string;
  sceneUrl: string;
  width: number;
  height: number;
  durationSeconds: number;
}

export interface HubRequests {
  'church:profile': () => OkAnswer<{ profile: ShownProfile }>;
  /** Returns the list of sermons, or with an id that sermon with its manuscript. */
  'church:sermons': (payload?: {
    id?: string | null;
  }) => OkAnswer<{ sermons: SermonItem[] } | { sermon: SermonDetail }>;
  'church:assets': () => ChurchPictures;
  'church:template-sample': () => OkAnswer<TemplateSample>;
  /** Returns the sermon from the last link that opened the application. It is returned only once. */
  'church:pending-sermon': () => string | null;
  /** Without `big` it only returns the current setting. Returns null when the window was closed. */
  'church:text-size': (payload?: { big?: boolean }) => { big: boolean; ok?: false } | null;
}
