import type { LibraryAddResult } from '#media/library/types.ts';
import type { AiKind, AiMadeRows } from '#shared/ai-kinds.ts';
import type { ShareState } from '../made/made-store.ts';
import type { AiPendingJob } from '../made/pending-store.ts';
import type { AiVoiceAnswer, AiVoiceRequest } from '../voice/voice-types.ts';
import type { AiFailure, CommentsDone } from './ai-create-client.ts';
import type { AiFeatures } from './ai-features.ts';
import type { DubbedLine, OpenJob } from './pick-job.ts';

/** A new file in the library. Sounds have no `url`, because the page plays them as music tracks. */
export type AiAsset = LibraryAddResult['added'][number] & { url?: string };

export type AiCreateResult =
  | {
      ok: true;
      status: 'done';
      asset: AiAsset;
      /** The sticker is a normal picture, because its background couldn't be removed. */
      keyFailed?: true;
      keyMissed?: true;
      jobId: string;
    }
  | { ok: true; status: 'done'; lines: DubbedLine[]; jobId: string }
  | CommentsDone
  | { ok: true; status: 'running'; jobId: string }
  | AiFailure;

export interface AiCreateBody {
  kind: AiKind;
  option: string;
  prompt: string;
  aspect?: string;
  model?: string;
  vocals?: true;
  seconds?: number;
  influence?: number;
  tone?: string;
  language?: string;
  /** The clip that gets the comments. Never sent to the server. */
  madeFor?: string;
  /** The project for the row on the job board. Never sent to the server. */
  projectId?: string;
}

export interface AiFeaturesAnswer extends AiFeatures {
  made: AiMadeRows;
  pending: AiPendingJob[];
  share: boolean;
  shareState: ShareState;
}

export interface AiCreateRequests {
  'qx:shorts:ai:features': () => AiFeaturesAnswer;
  'qx:shorts:ai:share': (payload: { on: boolean }) => { ok: boolean };
  'qx:shorts:ai:create': (payload: AiCreateBody) => AiCreateResult;
  'qx:shorts:ai:poll': (payload: { jobId: string }) => AiCreateResult;
  /** Stops waiting. The job continues on the server and can still be finished later. */
  'qx:shorts:ai:cancel': (payload: { jobId?: string }) => { ok: boolean };
  'qx:shorts:ai:voice': (payload: AiVoiceRequest) => AiVoiceAnswer;
}

export interface AiCreatePushes {
  'qx:shorts:ai:progress': OpenJob;
  /** The result of an order whose answer was lost, perhaps in an earlier session. */
  'qx:shorts:ai:received': Pick<AiCreateBody, 'kind' | 'option' | 'prompt'> & { result: AiCreateResult };
}
