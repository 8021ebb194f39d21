import type { OkAnswer } from '#shared/answer.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { PersonMaskMeta } from './masks/person-mask.ts';

interface OfSource {
  projectId: string;
  videoPath: string;
}

interface Stretch {
  start: SourceSeconds;
  end: SourceSeconds;
}

type Cuts = (Stretch & { id: string })[];

export interface VisionRequests {
  'qx:shorts:person-mask:status': (
    payload: OfSource & { segments: Cuts },
  ) => OkAnswer<{ ready: Record<string, boolean> }>;
  /** `bytes` is the whole stream of PNGs. */
  'qx:shorts:person-mask:read': (
    payload: OfSource & Stretch,
  ) => OkAnswer<{ meta: PersonMaskMeta; bytes: Uint8Array }>;
}
