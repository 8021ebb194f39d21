import type { OkAnswer } from '#shared/answer.ts';
import type { ChurchProfile, SermonDetail, SermonItem } from './server/records.ts';

/** With the local copy of the first church's own mark, where it has one. */
export interface ShownProfile extends ChurchProfile {
  markPath: string | null;
  markUrl?: string;
}

export interface ChurchPicture {
  id: string;
  label: string;
  path: string;
  /** A WebP file is not served under it: its bytes come through `thumbRead`. */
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
  /** The list, or with an id that sermon and its manuscript. */
  'church:sermons': (payload?: {
    id?: string | null;
  }) => OkAnswer<{ sermons: SermonItem[] } | { sermon: SermonDetail }>;
  'church:assets': () => ChurchPictures;
  'church:template-sample': () => OkAnswer<TemplateSample>;
  /** The sermon of the last link that opened the application. It is told once. */
  'church:pending-sermon': () => string | null;
  /** Without `big` it only tells. Null when the asking window is gone. */
  'church:text-size': (payload?: { big?: boolean }) => { big: boolean } | null;
}
