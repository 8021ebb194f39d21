import type { FailedAnswer, OkAnswer } from '#shared/answer.ts';
import type { Revision } from '#shared/changes.ts';
import type { Project } from '#shared/project/project-types.ts';
import type { KeptLook, LastSpot, MyStyle, StyleKind, TextStyle } from './keep-rules.ts';
import type { KeepView } from './keep-store.ts';
import type { SourceStatus } from './project-store.ts';
import type { ProjectSummary } from './project-summaries.ts';
import type { CleanAnswer, SourceList } from './sources/source-store.ts';
import type { QxVideoFile } from './sources/video-file.ts';

/** One project on the home screen. It has a cover once its timeline has been prepared. */
export type ProjectRow = ProjectSummary & {
  coverUrl?: string;
  /** Width divided by height of the cover's first picture, when the cover contains several side by side. */
  coverAspect?: number;
};

export interface ProjectRequests {
  'qx:shorts:project:list': () => ProjectRow[];
  'qx:shorts:project:create': (payload: { id: string; name: string; project: Project }) => OkAnswer;
  'qx:shorts:project:save': (payload: { id: string; project: Project }) => OkAnswer;
  /** Saves a project like `save`, but the editor sends only what has changed since it loaded or last saved it. */
  'qx:shorts:project:save-revision': (payload: { id: string; revision: Revision }) => OkAnswer;
  /** Loads a project as it is stored. Use `normalizeProject` before editing it. */
  'qx:shorts:project:load': (payload: {
    id: string;
  }) => OkAnswer<{ project: unknown; versionName: string; sourceStatus: SourceStatus }>;
  /** Deletes a project. `sources` are the library's videos that it used. */
  'qx:shorts:project:remove': (payload: { id: string }) => OkAnswer<{ sources: string[] }>;
  'qx:shorts:project:copy-files': (payload: {
    from: string;
    to: string;
    /** The names of the files inside "timeline/". */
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

/** The progress of a video that is being downloaded or imported. */
export interface DownloadProgress {
  /** "merge" joins picture and sound. "copy" imports a file from this computer. */
  phase: 'download' | 'merge' | 'copy';
  /** The percentage, not rounded; null while unknown. */
  percent: number | null;
  receivedBytes: number | null;
  totalBytes: number | null;
  etaSeconds: number | null;
  /** The speech is already being transcribed during the download. */
  early?: boolean;
}

export interface SourcePushes {
  'qx:shorts:youtube:progress': DownloadProgress;
}

export interface SourceRequests {
  /** Stops all downloads and imports. */
  'qx:shorts:download:stop': () => { ok: true; stopped: number };
  /** This request and the next one reject with a message for the user when the video can't be imported. */
  'qx:shorts:select-video': () => { canceled: true } | { canceled: false; file: QxVideoFile };
  'qx:shorts:inspect-video': (payload: { videoPath: string }) => QxVideoFile;
  'qx:shorts:sources:summary': () => OkAnswer<{ count: number; totalBytes: number }>;
  'qx:shorts:sources:location': () => { ok: true; path: string; folderLabel: string };
  'qx:shorts:sources:open-folder': () => { ok: boolean };
  /**
   * Lists the source library. `held` contains the texts of projects that aren't saved yet. Without `files` all videos
   * are listed.
   */
  'qx:shorts:sources:list': (payload: { files?: string[]; held?: string[] }) => SourceList | FailedAnswer;
  'qx:shorts:sources:clean': (payload: {
    files: string[];
    held?: string[];
  }) => CleanAnswer | (FailedAnswer & { recoveryPath?: string });
}
