import type { OkAnswer } from '#shared/answer.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import type { DramaProgress, EpisodeRequest, StepKind } from './drama-types.ts';
import type { DramaMaterial, EpisodeSummary, RunSummary } from './run/summaries.ts';
import type { Sermon, ServerSteps } from './server-steps.ts';

/** An episode's summary with addresses instead of files. An address is null when there is no file. */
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
  /** Number of the episode in its run. */
  item: number;
}

export interface DramaRequests {
  'church:drama-pick': (
    payload: Sermon & { projectId?: string; only?: SourceSpan },
  ) => OkAnswer<ServerSteps['pick']['answer']>;
  /** Answers when the run is stored, long before it is finished. */
  'church:drama-start': (payload: { items: EpisodeRequest[] }) => OkAnswer<{ runId: string }>;
  'church:drama-runs': () => OkAnswer<{ runs: ShownRun[] }>;
  /** Ends the look at the cast, or prolongs it while the user is asked about a portrait. */
  'church:drama-cast-ok': (payload: { runId: string } | (OfEpisode & { isAsked: true })) => OkAnswer;
  'church:drama-stop': (payload: { runId: string }) => OkAnswer;
  'church:drama-resume': (payload: { runId: string }) => OkAnswer;
  'church:drama-redraw': (
    payload: OfEpisode & { what: StepKind; index: number; note?: string },
  ) => OkAnswer<{ file: string; video: string | null; url: string | null; videoUrl: string | null }>;
  /** Orders nothing new for `scene`, which then shows what it showed before. */
  'church:drama-rebuild': (payload: OfEpisode & { scene?: number }) => OkAnswer<{ videoUrl: string | null }>;
  'church:drama-material': (
    payload: OfEpisode,
  ) => OkAnswer<{ material: DramaMaterial & { videoUrl: string | null } }>;
  /**
   * Deletes the episode's text from the record, so the project must be saved first. `video` is the one that the project
   * has.
   */
  'church:drama-made': (payload: OfEpisode & { projectId: string; video?: string }) => OkAnswer;
  /** No screen uses these two requests. */
  'church:drama-open': (payload?: unknown) => { ok: false };
  'church:drama-drop': (payload?: unknown) => { ok: false };
}

export interface DramaPushes {
  'church:drama-progress': DramaProgress & { videoUrl?: string | null };
}
