import type { RecommendAnswer, RecommendBody } from '#ai/recommend/requests.ts';
import type { DownloadAnswer } from '#projects/download-requests.ts';
import type { TranscribeRequests } from '#transcribe/requests.ts';
import type { DraftReason } from './draft-rules.ts';

/** The drafts of the account that is signed in. */
export interface AutoDraftState {
  /** Projects that the user hasn't seen yet, the latest first. */
  ready: string[];
  /** All projects that were drafted. */
  drafts: string[];
  queued: number;
  working: boolean;
  /** The latest video since the last draft that could not be made, until the user has seen it. */
  note: { reason: DraftReason; title: string } | null;
  dayMax: number;
}

/** One line of the run log. It names a video by its title alone. */
export interface AutoDraftRun {
  at: string;
  video: string;
  clips: number;
  result: 'made' | 'skipped' | 'failed';
  reason?: DraftReason;
}

export interface TakenItem {
  /** Goes with every step of this draft. */
  ticket: string;
  videoId: string;
  title: string;
  channelTitle: string;
}

export type TakeAnswer =
  { item: TakenItem } | { wait: 'login' | 'working' | 'none' | 'blocked' | 'cap' | 'busy' };

export type RunNowRefusal =
  'login' | 'consent' | 'working' | 'cap' | 'waiting' | 'none' | 'feed' | 'same' | 'failed';
export type RunNowAnswer = { ok: true } | { ok: false; reason: RunNowRefusal };

/** `requeued`: the draft gave way to the user's own work, and will be taken again. */
export interface FinishAnswer {
  ok: boolean;
  requeued?: true;
}

export interface DaySlots {
  ticket: string | null;
  /** Given now. */
  count: number;
  left: number;
}

type Transcribe = TranscribeRequests['qx:shorts:transcribe:start'];
type Ticketed<Payload> = Payload & { ticket: string };

export interface DraftRequests {
  'qx:shorts:auto-draft:get': () => AutoDraftState;
  'qx:shorts:auto-draft:take': (payload: { projectId: string }) => TakeAnswer;
  /** Each step answers "cancelled" once the draft gives way or was stopped. */
  'qx:shorts:auto-draft:download': (
    payload: Ticketed<{ url: string; language?: string; prompt?: string; title?: string }>,
  ) => DownloadAnswer;
  'qx:shorts:auto-draft:transcribe': (payload: Ticketed<Parameters<Transcribe>[0]>) => ReturnType<Transcribe>;
  'qx:shorts:auto-draft:recommend': (payload: Ticketed<RecommendBody>) => RecommendAnswer;
  'qx:shorts:auto-draft:finish': (
    payload: Ticketed<{ ok: boolean; projectId: string; clips: number; reason?: DraftReason }>,
  ) => FinishAnswer;
  /** Without a project, every result counts as seen. */
  'qx:shorts:auto-draft:viewed': (payload: { projectId?: string }) => { ok: true };
  'qx:shorts:auto-draft:runs': () => AutoDraftRun[];
  'qx:shorts:auto-draft:run-now': () => RunNowAnswer;

  'qx:shorts:draft-publish:take': (payload: { count: number }) => DaySlots;
  /** With the jobs of the posts that were scheduled; the other slots are free again. */
  'qx:shorts:draft-publish:done': (payload: Ticketed<{ jobIds: string[] }>) => { count: number } | null;
  'qx:shorts:draft-publish:list': () => { used: number; left: number; dayMax: number };
}

export interface DraftPushes {
  'qx:shorts:auto-draft:state': AutoDraftState;
}
