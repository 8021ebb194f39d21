import type { RecommendAnswer, RecommendBody } from '#ai/recommend/requests.ts';
import type { DownloadAnswer } from '#projects/download-requests.ts';
import type { TranscribeRequests } from '#transcribe/requests.ts';
import type { DraftReason } from './draft-rules.ts';

/** The state of the drafts for the signed-in account. */
export interface AutoDraftState {
  /** The finished projects that the user hasn't opened yet, the latest first. */
  ready: string[];
  /** All projects that were made as drafts. */
  drafts: string[];
  queued: number;
  working: boolean;
  /** The latest video whose draft failed since the last successful one. Null after the user has seen it. */
  note: { reason: DraftReason; title: string } | null;
  dayMax: number;
}

/** One line of the log. It identifies the video only by its title. */
export interface AutoDraftRun {
  at: string;
  video: string;
  clips: number;
  result: 'made' | 'skipped' | 'failed';
  reason?: DraftReason;
}

export interface TakenItem {
  /** Identifies the draft. Each of its steps must send it. */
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

/** `requeued` means that the draft was interrupted by the user's own work, and will start again. */
export interface FinishAnswer {
  ok: boolean;
  requeued?: true;
}

export interface DaySlots {
  ticket: string | null;
  /** The number of slots that were just reserved. `left` is how many remain today. */
  count: number;
  left: number;
}

type Transcribe = TranscribeRequests['qx:shorts:transcribe:start'];
type Ticketed<Payload> = Payload & { ticket: string };

export interface DraftRequests {
  'qx:shorts:auto-draft:get': () => AutoDraftState;
  'qx:shorts:auto-draft:take': (payload: { projectId: string }) => TakeAnswer;
  /** Like each following step, this returns "cancelled" when the draft was interrupted or stopped. */
  'qx:shorts:auto-draft:download': (
    payload: Ticketed<{ url: string; language?: string; prompt?: string; title?: string }>,
  ) => DownloadAnswer;
  'qx:shorts:auto-draft:transcribe': (payload: Ticketed<Parameters<Transcribe>[0]>) => ReturnType<Transcribe>;
  'qx:shorts:auto-draft:recommend': (payload: Ticketed<RecommendBody>) => RecommendAnswer;
  'qx:shorts:auto-draft:finish': (
    payload: Ticketed<{ ok: boolean; projectId: string; clips: number; reason?: DraftReason }>,
  ) => FinishAnswer;
  /** Marks a draft as seen; without a project, all of them. */
  'qx:shorts:auto-draft:viewed': (payload: { projectId?: string }) => { ok: true };
  'qx:shorts:auto-draft:runs': () => AutoDraftRun[];
  'qx:shorts:auto-draft:run-now': () => RunNowAnswer;

  'qx:shorts:draft-publish:take': (payload: { count: number }) => DaySlots;
  /** Ends a reservation. `jobIds` are the posts that were scheduled; the remaining slots become free. */
  'qx:shorts:draft-publish:done': (payload: Ticketed<{ jobIds: string[] }>) => { count: number } | null;
  'qx:shorts:draft-publish:list': () => { used: number; left: number; dayMax: number };
}

export interface DraftPushes {
  'qx:shorts:auto-draft:state': AutoDraftState;
}
