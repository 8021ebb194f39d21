import type { QxVideoFile } from '#projects/sources/video-file.ts';
import type { FailedAnswer, OkAnswer } from '#shared/answer.ts';
import type { CameraAngle, SungWord } from '#shared/project/project-types.ts';

export interface WorshipFiles {
  /** The film uses the sound of this video. */
  main: QxVideoFile;
  angles: CameraAngle[];
  /** Ids of the cameras whose time offset couldn't be found. */
  unsynced: string[];
  /** Names of files that were left out. */
  skipped?: string[];
}

/** Possible reasons: none, too-many, unreadable, too-long (with the file's name), cancelled, busy, space. */
export type WorshipFilesAnswer = ({ ok: true } & WorshipFiles) | (FailedAnswer & { name?: string });

export interface SyncedLine {
  start: number;
  end: number;
  sure: boolean;
  /** Missing when the line is the one that was sent. */
  text?: string;
}

/** Thousandths of the picture. */
export type FocusBox = [top: number, left: number, bottom: number, right: number];

export interface FocusMoment {
  start: number;
  end: number;
  who: 'solo' | 'some' | 'all' | 'none';
  shot: 'person' | 'group' | 'wide';
  /** Part of the song. */
  part: string;
  box: FocusBox | null;
  confidence: number;
}

export interface FocusCast {
  role: 'lead' | 'singer' | 'keys' | 'guitar' | 'drums' | 'bass' | 'conductor' | 'other';
  /** Place of the face. */
  box: FocusBox;
  facing?: 'left' | 'right' | 'front';
}

export interface FitFocus {
  genre: string;
  moments: FocusMoment[];
  cast: FocusCast[];
  bpm: number | null;
}

export interface FitResult {
  words: SungWord[] | null;
  /** Index of each line's first word. */
  starts: number[] | null;
  split: 'ai' | 'rule' | null;
  title: string | null;
  focus: FitFocus | null;
}

export interface LyricSyncRequest {
  /** Another project of the same song gets the answer that is paid for. */
  projectId?: string;
  path: string;
  seconds: number | string;
  lines?: readonly string[];
  /** Without a mode, the given lines are timed unchanged. */
  mode?: 'transcribe' | 'fit';
  hints?: readonly string[];
  focus?: boolean;
  /** Only fetches what was ordered before with the same fields. The reason "gone" means that there is nothing. */
  onlyOpen?: true;
}

export type LyricSyncResult =
  { lines: SyncedLine[] } | { words: SungWord[] } | (FitResult & { focusAsked: boolean });

/** Possible reasons: invalid, busy, failed, space, off, church_account, unreachable, no_words, gone. */
export type LyricSyncAnswer = OkAnswer<LyricSyncResult>;

export interface WorshipRequests {
  /** Without `paths`, a file dialog is opened. */
  'church:worship-files': (payload?: { paths?: string[] }) => WorshipFilesAnswer | { canceled: true };
  'church:worship-lyric-sync': (payload: LyricSyncRequest) => LyricSyncAnswer;
}
