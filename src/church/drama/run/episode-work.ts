import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import type { Waits } from '#ai/create/until-settled.ts';
import { isFile } from '#kit/file-facts.ts';
import type { Patience } from '#kit/patience.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import type { DramaItem, DramaRun, DramaScene, EpisodeProgress } from '../drama-types.ts';

export type DramaClient = Pick<
  AiCreateClient,
  'drama' | 'upload' | 'poll' | 'cancel' | 'fetchResult' | 'discard' | 'ack'
>;

export interface EpisodeServices {
  /** Called at every use, because the client may be created later than the runner. */
  client(): DramaClient | null;
  /** The id of the user who is signed in. */
  account(): string | null;
  /** How long a run waits for the server. */
  patience?: Patience;
  build(episode: {
    item: DramaItem;
    dir: string;
    scenes: DramaScene[];
    onProgress(ratio: number): void;
  }): Promise<OkAnswer<{ path: string }>>;
  /** Keeps an episode's sound in its folder. False when that isn't possible. */
  keepSound(item: DramaItem, dir: string): Promise<boolean>;
  /** Moves a finished video into the source library and returns its path there. */
  persist(path: string): Promise<string | null>;
  makeId(): string;
  now(): number;
}

/** An episode that a run or a redraw is working on. */
export interface EpisodeWork extends EpisodeServices {
  run: DramaRun;
  item: DramaItem;
  dir: string;
  save(): Promise<void>;
  tell(progress: EpisodeProgress): void;
  signal: AbortSignal;
  waits: Waits;
}

/** Interrupts the work. Nothing is lost, and the user may resume it. */
export class Stop extends Error {
  readonly reason: string;
  /** The id with which a request is sent next. Only set if the server has certainly not carried it out. */
  readonly nextId?: string;

  constructor(reason: string, nextId?: string) {
    super(`drama stopped: ${reason}`);
    this.reason = reason;
    this.nextId = nextId;
  }
}

/** Whether the film can be joined. Nothing may be ordered for one that can't. */
export const hasSound = async ({ item, dir, keepSound }: EpisodeWork) =>
  (await isFile(item.source)) || keepSound(item, dir);

/** The client doesn't throw when the server can't be reached. So any other error comes from a file of this computer. */
export function stopReasonOf(error: unknown): string {
  if (error instanceof Stop) return error.reason;
  return errorFailCode(error) === 'space' ? 'space' : 'files';
}
