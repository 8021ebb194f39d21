import type { FailedAnswer, OkAnswer } from '#shared/answer.ts';
import type { Revision } from '#shared/changes.ts';
import type { Project } from '#shared/project/project-types.ts';
import type { KeptLook, LastSpot, MyStyle, StyleKind, TextStyle } from './keep-rules.ts';
import type { KeepView } from './keep-store.ts';
import type { SourceStatus } from './project-store.ts';
import type { ProjectSummary } from './project-summaries.ts';
import type { CleanAnswer, SourceList } from './sources/source-store.ts';
import type { QxVideoFile } from './sources/video-file.ts';

/** A row of the home screen; with a cover once the project's timeline has been prepared. */
export type ProjectRow = ProjectSummary & {
  coverUrl?: string;
  /** Width by height of the first picture on the cover, where others follow beside it. */
  coverAspect?: number;
};

export interface ProjectRequests {
  'qx:shorts:project:list': () => ProjectRow[];
  'qx:shorts:project:create': (payload: { id: string; name: string; project: Project }) => OkAnswer;
  'qx:shorts:project:save': (payload: { id: string; project: Project }) => OkAnswer;
  /** The same for the editor, which sends only what has changed since it loaded or last sent the project. */
  'qx:shorts:project:save-revision': (payload: { id: string; revision: Revision }) => OkAnswer;
  /** The project as the disk holds it: `normalizeProject` makes it fit for editing. */
  'qx:shorts:project:load': (payload: {
    id: string;
  }) => OkAnswer<{ project: unknown; versionName: string; sourceStatus: SourceStatus }>;
  /** `sources` are the library's videos that the project mentioned. */
  'qx:shorts:project:remove': (payload: { id: string }) => OkAnswer<{ sources: string[] }>;
  'qx:shorts:project:copy-files': (payload: {
    from: string;
    to: string;
    /** Names under "timeline/". */
    files: string[];
  }) => OkAnswer<{ copied: number }>;
  'qx:shorts:project:fingerprint': (payload: { path: string }) => { fingerprint: string } | FailedAnswer;
}

type KeepAnswer = KeepView | FailedAnswer;

export interface KeepRequests {
  'qx:shorts:keep:get': () => KeepAnswer;
  'qx:shorts:keep:set-look': (payload: {
    look: KeptLook | null;
    defaultTemplateId?: string | null;
  }) => KeepAnswer;
  'qx:shorts:keep:add-text-style': (payload: { style: TextStyle }) => KeepAnswer;
  'qx:shorts:keep:remove-text-style': (payload: { id: string }) => KeepAnswer;
  'qx:shorts:keep:add-style': (payload: { kind: StyleKind; style: MyStyle }) => KeepAnswer;
  'qx:shorts:keep:remove-style': (payload: { kind: StyleKind; id: string }) => KeepAnswer;
  'qx:shorts:keep:set-project-tags': (payload: { id: string; tags: string[] }) => KeepAnswer;
  'qx:shorts:keep:add-favorite-color': (payload: { color: string }) => KeepAnswer;
  'qx:shorts:keep:remove-favorite-color': (payload: { color: string }) => KeepAnswer;
  'qx:shorts:keep:get-spot': (payload: { id: string }) => OkAnswer<{ spot: LastSpot | null }>;
  'qx:shorts:keep:set-spot': (payload: { id: string; spot: LastSpot }) => OkAnswer;
}

/** How far a video has come on its way into the source library. */
export interface DownloadProgress {
  /** "merge": picture and sound are joined. "copy": it comes from this computer. */
  phase: 'download' | 'merge' | 'copy';
  /** Not rounded; null while nobody knows. */
  percent: number | null;
  receivedBytes: number | null;
  totalBytes: number | null;
  etaSeconds: number | null;
  /** Its speech is being written down while it still downloads. */
  early?: boolean;
}

export interface SourcePushes {
  'qx:shorts:youtube:progress': DownloadProgress;
}

export interface SourceRequests {
  /** Ends downloads and files that are being taken in. */
  'qx:shorts:download:stop': () => { ok: true; stopped: number };
  /** Both reject with one sentence for the user when the video can't be taken in. */
  'qx:shorts:select-video': () => { canceled: true } | { canceled: false; file: QxVideoFile };
  'qx:shorts:inspect-video': (payload: { videoPath: string }) => QxVideoFile;
  'qx:shorts:sources:summary': () => OkAnswer<{ count: number; totalBytes: number }>;
  'qx:shorts:sources:location': () => { ok: true; path: string; folderLabel: string };
  'qx:shorts:sources:open-folder': () => { ok: boolean };
  /** `held`: projects that aren't saved yet, as text. Without `files` all are listed. */
  'qx:shorts:sources:list': (payload: { files?: string[]; held?: string[] }) => SourceList | FailedAnswer;
  'qx:shorts:sources:clean': (payload: {
    files: string[];
    held?: string[];
  }) => CleanAnswer | (FailedAnswer & { recoveryPath?: string });
}
