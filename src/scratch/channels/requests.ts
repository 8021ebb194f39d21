import type { OkAnswer } from '#shared/answer.ts';
import type { BakeAnswer, BakeInput } from '#shared/scratch/bake.ts';
import type { ShotNote } from '#shared/scratch/plan.ts';
import type { RunAnswer, RunProgress, RunRow, ScratchRunRequest } from '#shared/scratch/run.ts';
import type { Seeded, SwapAnswer, SwapState, SwapTable, SwapWay } from '#shared/scratch/swap.ts';
import type { CreditLine } from '#shared/stock.ts';

/** Goes to the server as it is. `ask` asks for question cards instead of a script, `feels` for other takes of one. */
export type PlanRequest = object & {
  ask?: boolean;
  feels?: { planId: string; base: unknown; ids: string[] };
};

/** What the server wrote comes unchecked: one of `plan`, `questions` and `feels`. */
export type PlanAnswer =
  | { ok: true; plan?: Record<string, unknown>; planId?: string; questions?: unknown[]; feels?: unknown[] }
  | { ok: false; reason: string; refunded?: true };

export type AssetRequest = { flow: string } & (
  | { pick: 'card'; text: string; template?: { id: string; label: string } }
  | { pick: 'photo'; path: string; index: number }
  | { pick: 'stock'; query: string }
  | { pick: 'video'; prompt: string; requestId: string; seconds?: number }
  | {
      pick: 'image';
      prompt: string;
      requestId: string;
      /** The file of the flow's first picture, which this one should resemble. */
      ref?: string;
      /** The very picture that the run would get, with a `thumb`. */
      bundle?: boolean;
      look?: ShotNote;
      planId?: string;
      productRefs?: string[];
      /** Has the picture checked against `text`, the scene's line. */
      check?: boolean;
      text?: string;
    }
);

export interface MaterialFailure {
  ok: false;
  reason: string;
  requestId?: string;
  jobId?: string;
  /** The server has the result, but it isn't here: ask again with the same id. */
  paidFetchFailed?: true;
  /** The server has closed the job without a result. */
  refunded?: true;
  /** Why the check refused a picture. */
  why?: string;
}

/** `file` is the name by which a run request names the material; a card has none. */
export type AssetAnswer =
  | {
      ok: true;
      kind: AssetRequest['pick'];
      path?: string;
      file?: string;
      /** A JPEG in Base64. */
      thumb?: string;
      color?: string;
      word?: string;
      credit?: CreditLine;
    }
  | MaterialFailure;

interface VoiceRequest {
  flow: string;
  text: string;
  scene: number;
  requestId: string;
  voiceId?: string;
  language?: string;
  /** To be heard now. It gets a file of its own, which stays right when scenes change their places. */
  preview?: boolean;
}

export type VoiceAnswer =
  | { ok: true; path: string; file: string; seconds?: number; skipped?: true; audioBase64?: string }
  | MaterialFailure;

export interface SwapRequest {
  projectId: string;
  scene: number;
  way: SwapWay;
  /** The picture of the way `other`. */
  file?: string;
  swaps: SwapTable;
  /** The fingerprint of the project's source now. */
  base: string;
  /** The user's wish, in one line. */
  ask?: string;
  /** For the way `video`. */
  i2v?: { model: string };
}

export interface SwapProgress {
  projectId: string;
  /** `end` follows every swap that began, whatever its answer. */
  phase: 'draw' | 'bake' | 'end';
  percent?: number;
}

export type ScenesAnswer = OkAnswer<SwapState>;
export type SeedAnswer = OkAnswer<{ scenes: Seeded }>;

export interface ScratchRequests {
  'qx:shorts:scratch:plan': (payload: PlanRequest) => PlanAnswer;
  'qx:shorts:scratch:asset': (payload: AssetRequest) => AssetAnswer;
  'qx:shorts:scratch:voice': (payload: VoiceRequest) => VoiceAnswer;
  'qx:shorts:scratch:build': (payload: BakeInput) => BakeAnswer;
  /** Without a flow, every bake. */
  'qx:shorts:scratch:build-cancel': (payload?: { flow?: string }) => { ok: true; stopped: number };
  /** Joins the flow when it runs, and goes on from its record when it has one. */
  'qx:shorts:scratch:run': (payload: ScratchRunRequest) => RunAnswer;
  'qx:shorts:scratch:resume': (payload: { flow: string }) => RunAnswer;
  'qx:shorts:scratch:runs': () => OkAnswer<{ runs: RunRow[] }>;
  /** The project of the flow's reel is saved. */
  'qx:shorts:scratch:made': (payload: { flow: string; projectId: string }) => { ok: boolean };
  /** `ahead` also stops a flow that starts within the next seconds. */
  'qx:shorts:scratch:stop': (payload: { flow: string; ahead?: boolean }) => { ok: true; stopped: number };
  /** `notfound`: the project's flow has been removed. */
  'qx:shorts:scratch:scenes': (payload: { projectId: string }) => ScenesAnswer;
  'qx:shorts:scratch:swap': (payload: SwapRequest) => SwapAnswer;
  /** The page has put a swap's result into the project, or has refused it. */
  'qx:shorts:scratch:swap-landed': (payload: { projectId: string; key: string; applied: boolean }) => {
    ok: boolean;
    queued?: true;
  };
  'qx:shorts:scratch:swap-stop': (payload: { projectId: string }) => { ok: true; stopped: number };
  /** Readies the new flow `flow` with the materials of these scenes of a made project. */
  'qx:shorts:scratch:seed': (payload: {
    projectId: string;
    flow: string;
    scenes: number[];
    swaps: SwapTable;
  }) => SeedAnswer;
}

export interface ScratchPushes {
  'qx:shorts:scratch:swap-progress': SwapProgress;
  'qx:shorts:scratch:progress': { flow: string; percent: number };
  'qx:shorts:scratch:run-progress': RunProgress;
}
