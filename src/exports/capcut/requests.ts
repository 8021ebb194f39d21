import type { RenderProgress } from '#render/encode/render-progress.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { SaveCause } from '#shared/save-cause.ts';
import type { LeftOut } from '../timelines/left-out.ts';
import type { SideFiles } from '../timelines/side-files.ts';
import type { BuiltDraft } from './capcut-draft.ts';

/** The facts about a CapCut project that the page gets. They never contain a path. */
export interface CapcutProject {
  /** The name of the project's folder in the drafts folder. */
  folder: string;
  name: string;
  modifiedAt: number;
  createdAt: number;
  /** The project has no content, so it can be filled. */
  empty: boolean;
  /**
   * Where the content is stored. With "timelines" it has its own folder, and the file beside the meta file is a copy.
   */
  layout: 'root' | 'timelines';
  /** The version of CapCut that wrote the project. May be empty. */
  version: string;
}

export interface CapcutProjects {
  root: string | null;
  running: boolean;
  /** The empty projects, the latest first. */
  projects: CapcutProject[];
  /** Why no project can be filled. */
  hint?: 'encrypted' | 'not-capcut';
}

export type CapcutReason =
  | 'no-root'
  | 'running'
  | 'no-empty'
  | 'encrypted'
  | 'not-capcut'
  | 'linked'
  | 'source-moved'
  | 'write'
  | 'failed';

export interface CapcutFailure {
  ok: false;
  reason: CapcutReason;
  cause?: SaveCause;
  version?: string;
}

export interface FilledDraft extends SideFiles {
  ok: true;
  way: 'draft';
  project: Pick<CapcutProject, 'folder' | 'name'>;
  version: string;
  counts: BuiltDraft['counts'];
  leftOut: LeftOut[];
  speed: number;
}

export interface CapcutVideo extends SideFiles {
  ok: true;
  way: 'video';
  videoPath: string;
}

export type CapcutAnswer =
  FilledDraft | CapcutVideo | ({ way: 'draft' | 'video' } & (CapcutFailure | { ok: false; canceled: true }));

export interface CapcutRequests {
  /** `pick` first asks the user for the drafts folder. */
  'qx:shorts:capcut:projects': (request?: { pick?: boolean }) => CapcutProjects;
  /** "draft" fills the empty project in `folder`. "video" makes a film without captions and a subtitle file. */
  'qx:shorts:export-capcut': (request: {
    payload: RenderPayload;
    way?: 'draft' | 'video';
    folder?: string;
    scratchAi?: boolean;
    sourceName?: string;
  }) => CapcutAnswer;
  'qx:shorts:capcut:show': (path: string) => { opened: true; shellSkipped: boolean } | { opened: false };
}

export interface CapcutPushes {
  'qx:shorts:capcut:progress': RenderProgress & { index: number; count: number };
}
