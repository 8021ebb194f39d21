import type { OkAnswer } from '#shared/answer.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import type { DramaProgress, EpisodeRequest, StepKind } from './drama-types.ts';
import type { DramaMaterial, EpisodeSummary, RunSummary } from './run/summaries.ts';
import type { Sermon, ServerSteps } from './server-steps.ts';

/** A summary with addresses in place of files; null where there is none yet. */
export interface ShownEpisode extends Omit<EpisodeSummary, 'cast' | 'scenes' | 'sceneFiles' | 'clipFiles'> {
  videoUrl: string | null;
  cast: { name: string; url: string | null }[];
  scenes: (string | null)[];
  clips: (string | null)[];
}

export interface ShownRun extends Omit<RunSummary, 'items'> {
  items: ShownEpisode[];
}

export interface OfEpisode {
  runId: string;
  /** The episode's place in its run. */
  item: number;
}

export interface DramaRequests {
  'church:drama-pick': (payload: Sermon & { only?: SourceSpan }) => OkAnswer<ServerSteps['pick']['answer']>;
  /** Answers when the run is on the disk, long before it ends. */
  'church:drama-start': (payload: { items: EpisodeRequest[] }) => OkAnswer<{ runId: string }>;
  'church:drama-runs': () => OkAnswer<{ runs: ShownRun[] }>;
  'church:drama-cast-ok': (payload: { runId: string }) => OkAnswer;
  'church:drama-stop': (payload: { runId: string }) => OkAnswer;
  'church:drama-resume': (payload: { runId: string }) => OkAnswer;
  'church:drama-redraw': (
    payload: OfEpisode & { what: StepKind; index: number; note?: string },
  ) => OkAnswer<{ file: string; video: string | null; url: string | null; videoUrl: string | null }>;
  'church:drama-rebuild': (payload: OfEpisode) => OkAnswer<{ videoUrl: string | null }>;
  'church:drama-material': (
    payload: OfEpisode,
  ) => OkAnswer<{ material: DramaMaterial & { videoUrl: string | null } }>;
  /** Erases the episode's words, so the project must be saved first. */
  'church:drama-made': (payload: OfEpisode & { projectId: string }) => OkAnswer;
  /** No screen has a use for these two. */
  'church:drama-open': (payload?: unknown) => { ok: false };
  'church:drama-drop': (payload?: unknown) => { ok: false };
}

export interface DramaPushes {
  'church:drama-progress': DramaProgress & { videoUrl?: string | null };
}
