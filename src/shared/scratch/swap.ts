/** What a finished flow keeps of the pictures that were changed in the editor. Times are in milliseconds. */
import type { ScratchBuild } from './bake.ts';
import type { ScratchLanguage } from './plan.ts';
import type { SceneFacts } from './run.ts';

/** The project's choices, by scene. `image` is a file of the flow's folder, `motion` 0 to 4. */
export type SwapTable = Record<number, { image: string; motion: number }>;

interface SwapStep {
  key: string;
  scene: number;
  requestId: string;
  /** `lost`: the server no longer keeps the result. */
  status: 'todo' | 'sent' | 'done' | 'failed' | 'lost';
  sentAt?: number;
  sends?: number;
  file?: string;
  reason?: string;
  /** The server is known to hold a job under this id. */
  reserved?: true;
  /** The bake refused the result. */
  bad?: true;
  /** The result was put into the project. */
  used?: true;
}

export interface RedrawStep extends SwapStep {
  kind: 'image';
  option: string;
  ref: boolean;
  ask?: string;
  refUrl?: string;
  refAt?: number;
}

export interface RevideoStep extends SwapStep {
  kind: 'video';
  model: string;
  /** The picture that it starts from. */
  start: string;
  note?: string;
}

/** A new reel, parked until the page has applied or refused it. */
export interface ScratchLanding {
  key: string;
  scene: number;
  image: string;
  motion: number;
  /** The fingerprint of the project's source when the page asked. */
  base: string;
  build: Pick<ScratchBuild, 'file' | 'fingerprint' | 'reel'>;
  sceneFacts: SceneFacts[];
  plan: { template: string; scenes: { text: string }[] };
  language: ScratchLanguage;
  projectId: string;
  /** The key of the step that it came from. */
  redraw?: string;
  revideo?: string;
  at: number;
}
