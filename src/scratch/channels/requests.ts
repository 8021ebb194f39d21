import type { OkAnswer } from '#shared/answer.ts';
import type { Revision } from '#shared/changes.ts';
import type { BakeAnswer, BakeInput } from '#shared/scratch/bake.ts';
import type { ShotNote } from '#shared/scratch/plan.ts';
import type { RunAnswer, RunProgress, RunRow, ScratchRunRequest } from '#shared/scratch/run.ts';
import type { CardsAnswer, Seeded, SwapAnswer, SwapState, SwapTable, SwapWay } from '#shared/scratch/swap.ts';
import type { CreditLine } from '#shared/stock.ts';

/**
 * Sent to the server unchanged. `ask` requests question cards instead of a script, and `feels` other versions of one.
 * With `onlyOpen`, only a script that was ordered before is fetched. The reason "gone" means that there is none.
 */
export type PlanRequest = object & {
  ask?: boolean;
  onlyOpen?: true;
  feels?: { planId: string; base: unknown; ids: string[] };
};

/** Contains one of `plan`, `questions` and `feels`, as the server wrote it and unchecked. */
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
      /** File of the flow's first picture, whose look this one should follow. */
      ref?: string;
      /** Draws the picture exactly as the run would, and adds a `thumb`. */
      bundle?: boolean;
      look?: ShotNote;
      planId?: string;
      productRefs?: string[];
      /** Has the server check the picture against `text`, which is the scene's line. */
      check?: boolean;
      text?: string;
    }
);

export interface MaterialFailure {
  ok: false;
  reason: string;
  requestId?: string;
  jobId?: string;
  /** The server has the result, but the download failed. The request must be repeated with the same id. */
  paidFetchFailed?: true;
  /** The server ended the job without a result and charges nothing. */
  refunded?: true;
  /** This request has certainly not reached the server. An earlier one with its id may have. */
  unsent?: true;
  /** Why the check refused a picture. */
  why?: string;
  /** The limit that the user has reached, in the server's word. `reason` is then "busy". */
  limit?: string;
}

/** `file` is the name by which a run request refers to the picture or voice. A card has none. */
export type AssetAnswer =
  | {
      ok: true;
      kind: AssetRequest['pick'];
      path?: string;
      file?: string;
      /** A small JPEG in Base64. */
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
  /** For listening before the run. The voice gets its own file name, which stays valid when scenes are moved. */
  preview?: boolean;
}

export type VoiceAnswer =
  | { ok: true; path: string; file: string; seconds?: number; skipped?: true; audioBase64?: string }
  | MaterialFailure;

export interface SwapRequest {
  projectId: string;
  scene: number;
  way: SwapWay;
  /** The picture to use when `way` is `other`. */
  file?: string;
  swaps: SwapTable;
  /** The corrected lines for which the project's cards were made, by scene. */
  said: string[];
  /** Fingerprint of the project's current source. */
  base: string;
  /** The user's wish in one line. */
  ask?: string;
  /** Used when `way` is `video`. */
  i2v?: { model: string };
}

/** `lines` holds what the film's captions say now, by scene. */
interface CardsRequest extends Pick<SwapRequest, 'projectId' | 'swaps' | 'said'> {
  lines: string[];
}

export interface SwapProgress {
  projectId: string;
  /** `end` is sent after every swap, whatever its result. `cards` belongs to no swap: the text cards are being made anew. */
  phase: 'draw' | 'bake' | 'end' | 'cards';
  percent?: number;
  /** Why the request waits for the server; null when it goes on. */
  waiting?: string | null;
}

/** A picture or video that a film can show. `thumb` is a small JPEG in Base64. */
export interface FilmPicture {
  file: string;
  requestId: string;
  thumb?: string;
}

/** `scenes` has an entry for each scene of the film, in its order. */
export type PicturesAnswer = OkAnswer<{
  /** Set when the film is finished. */
  projectId?: string;
  scenes: {
    /** The `id` of the scene in its script. */
    id?: number;
    /** The line that the film was made from. */
    text: string;
    prompt: string;
    /** What the scene showed at first. */
    file?: string;
    /** It was drawn for this scene. */
    isDrawn: boolean;
    /** The id under which the picture was ordered, if it isn't there yet. */
    ordered?: string;
  }[];
  pictures: FilmPicture[];
}>;

export type ScenesAnswer = OkAnswer<SwapState>;
export type SeedAnswer = OkAnswer<{ scenes: Seeded } & Pick<ScratchRunRequest, 'spares'>>;

export interface ScratchRequests {
  /** Keeps the page's material and script for the next start. Answers once they are on the disk. */
  'qx:shorts:scratch:keep-page': (payload: Revision) => OkAnswer;
  /** Returns what was kept, or null. The script of a film that is being made or finished lies behind the others. */
  'qx:shorts:scratch:kept-page': () => { page: Record<string, unknown> | null };
  'qx:shorts:scratch:plan': (payload: PlanRequest) => PlanAnswer;
  'qx:shorts:scratch:asset': (payload: AssetRequest) => AssetAnswer;
  'qx:shorts:scratch:voice': (payload: VoiceRequest) => VoiceAnswer;
  'qx:shorts:scratch:build': (payload: BakeInput) => BakeAnswer;
  /** Stops the bake of one flow, or all bakes when no flow is named. */
  'qx:shorts:scratch:build-cancel': (payload?: { flow?: string }) => { ok: true; stopped: number };
  /**
   * Joins the flow if it is running, and resumes it if it has a record. With `corrected`, its film is made from the script
   * as it is now. `from` is the flow of a finished film, from which a new one takes what still fits.
   */
  'qx:shorts:scratch:run': (payload: ScratchRunRequest & { corrected?: true; from?: string }) => RunAnswer;
  'qx:shorts:scratch:resume': (payload: { flow: string }) => RunAnswer;
  'qx:shorts:scratch:runs': () => OkAnswer<{ runs: RunRow[] }>;
  /** Returns what was drawn for a film, so that its script shows it and orders nothing twice. */
  'qx:shorts:scratch:pictures': (payload: { flow: string }) => PicturesAnswer;
  /** Reports that the project of the flow's reel was saved. */
  'qx:shorts:scratch:made': (payload: { flow: string; projectId: string }) => { ok: boolean };
  /** With `ahead`, a flow that starts within the next seconds is stopped too. */
  'qx:shorts:scratch:stop': (payload: { flow: string; ahead?: boolean }) => { ok: true; stopped: number };
  /** The reason `notfound` means that the project's flow was deleted. */
  'qx:shorts:scratch:scenes': (payload: { projectId: string }) => ScenesAnswer;
  'qx:shorts:scratch:swap': (payload: SwapRequest) => SwapAnswer;
  /** Makes the reel anew when its cards no longer say what the captions say. */
  'qx:shorts:scratch:cards': (payload: CardsRequest) => CardsAnswer;
  /** Reports whether the page put a swap's result into the project. */
  'qx:shorts:scratch:swap-landed': (payload: { projectId: string; key: string; applied: boolean }) => {
    ok: boolean;
    queued?: true;
  };
  'qx:shorts:scratch:swap-stop': (payload: { projectId: string }) => { ok: true; stopped: number };
  /** Fills the folder of a new flow with pictures and videos from these scenes of a finished project. */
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
