import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import type { PushToWindows } from '#bridge/push.ts';
import type { Patience } from '#kit/patience.ts';
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import type { ScratchIntake } from '../intake/intake.ts';
import type { BakeScratchFlow } from '../reel/bake/types.ts';
import type { MaterialServices } from '../run/step-handlers.ts';

/** What the request handlers of a flow need. */
export interface FlowServices extends Pick<MaterialServices, 'stock' | 'pending' | 'ffmpeg'> {
  client: AiCreateClient | null;
  ledger: Pick<Ledger, 'onceReceived'>;
  /** The id of the user who is signed in. */
  account(): string | null;
  /** How long a flow waits for the server. */
  patience?: Patience;
  intake: Omit<ScratchIntake, 'register'>;
  bake: BakeScratchFlow;
  /** The folder that contains the folders of all flows. */
  root: string;
  board: Pick<JobBoard, 'begin' | 'progress' | 'end' | 'seen'>;
  push: PushToWindows;
  /** Returns the first frame of a video as a small picture. */
  frameOf(path: string): Promise<Buffer>;
  /** Returns the finished video in the form that the page expects. */
  videoFileOf(path: string): Promise<QxVideoFile>;
  noteSourceHandedOut(path: string): void;
  /** The text may contain only counts and reasons, nothing that the user wrote. */
  log(kind: `scratch-${string}`, line: string): void;
}
