import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import type { PushToWindows } from '#bridge/push.ts';
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import type { ScratchIntake } from '../intake/intake.ts';
import type { BakeScratchFlow } from '../reel/bake/types.ts';
import type { MaterialServices } from '../run/step-handlers.ts';

/** What the channels of a flow work with. */
export interface FlowServices extends Pick<MaterialServices, 'stock' | 'pending' | 'ffmpeg'> {
  client: AiCreateClient | null;
  intake: Omit<ScratchIntake, 'register'>;
  bake: BakeScratchFlow;
  /** The folder of the flows' folders. */
  root: string;
  board: Pick<JobBoard, 'begin' | 'progress' | 'end' | 'seen'>;
  push: PushToWindows;
  /** The first frame of a video, as a small picture. */
  frameOf(path: string): Promise<Buffer>;
  /** A reel as the page gets it. */
  videoFileOf(path: string): Promise<QxVideoFile>;
  noteSourceHandedOut(path: string): void;
  /** Counts and reasons only. */
  log(kind: `scratch-${string}`, line: string): void;
}
