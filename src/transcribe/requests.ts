import type { OkAnswer } from '#shared/answer.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import type { DictionaryEntry, Transcript } from '#shared/project/project-types.ts';
import type { DictGraft, DictProgress } from './dictionary/dict-passes.ts';
import type { DictionaryAnswer, DictionaryList } from './dictionary/dictionary-store.ts';
import type { ExtractRequests } from './extract-channels.ts';
import type {
  RetimeAheadAnswer,
  RetimeAnswer,
  RetimeWindow,
  RetimeWord,
  TranscribeResult,
  TranscribeSection,
  TranscribeState,
} from './types.ts';

type ModelDownloadAnswer =
  { ok: true; path: string; reason?: 'already' } | { ok: false; reason: string; code?: FailCode };

export interface TranscribeRequests extends ExtractRequests {
  'qx:shorts:transcribe:get-state': () => TranscribeState | null;
  'qx:shorts:transcribe:download-model': () => ModelDownloadAnswer;
  'qx:shorts:transcribe:cancel-download': () => boolean;
  'qx:shorts:transcribe:delete-model': () => boolean;
  'qx:shorts:transcribe:start': (payload: {
    videoPath: string;
    /** When absent, the transcript isn't kept for a page that was closed. */
    projectId?: string;
    /** The dictionary's words, joined by ", ". */
    prompt?: string;
    title?: string;
    language?: string;
    provider?: 'whisper';
    /** Dictionary entries that the page wants returned with the transcript. */
    entries?: object[];
    durationSeconds?: number;
    section?: TranscribeSection;
    dictPass?: boolean;
  }) => TranscribeResult;
  /** Returns the transcript of a video that was heard while its project was closed. */
  'qx:shorts:transcribe:get-held': (payload: {
    projectId: string;
    videoPath: string;
    durationSeconds?: number;
    section?: TranscribeSection;
  }) => Transcript | null;
  /** Cancels a project's job, its background dictionary pass, the measuring of word times, or whatever is running. */
  'qx:shorts:transcribe:cancel': (
    payload?: { projectId?: string; only?: 'dict' | 'retime' } | null,
  ) => boolean;
  'qx:shorts:transcribe:retime': (payload: {
    videoPath: string;
    words: RetimeWord[];
    language?: string;
    section?: TranscribeSection;
    durationSeconds?: number;
  }) => RetimeAnswer;
  'qx:shorts:transcribe:retime-ahead': (payload: {
    videoPath: string;
    words: RetimeWord[];
    windows: RetimeWindow[];
    language?: string;
  }) => RetimeAheadAnswer;
  'qx:shorts:dictionary:list': () => DictionaryList;
  'qx:shorts:dictionary:add': (payload: DictionaryEntry) => DictionaryAnswer;
  'qx:shorts:dictionary:remove': (payload: { from: string }) => DictionaryAnswer;
  'qx:shorts:held:put': (payload: {
    projectId: string;
    kind: 'recommend' | 'longform';
    value: unknown;
  }) => OkAnswer;
}

export interface TranscribePushes {
  'qx:shorts:transcribe:state': TranscribeState;
  'qx:shorts:transcribe:graft': DictGraft;
  'qx:shorts:transcribe:dict-progress': DictProgress;
}
