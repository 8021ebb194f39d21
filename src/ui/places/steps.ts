// Work that features add to typed requests, exports and new clips.
import type { AutomaticCommand, EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import type { SayIntent, SayStep } from '#shared/say-types.ts';

type Soon<Value> = Value | Promise<Value>;

interface IntentContext {
  project: Project;
  clip: Clip;
  cutsLocked: boolean;
  layersLocked: boolean;
}

/**
 * Returns commands instead of changing the project, because a whole request becomes one undo step. `why` reports a step
 * that couldn't be done. `giveBack` is called when the commands didn't fit any more.
 */
export type IntentRunner<Name extends SayIntent = SayIntent> = (
  step: SayStep<Name>,
  context: IntentContext,
) => Soon<{ commands: readonly EditCommand[]; line: string; giveBack?(): void } | { why: string }>;

/** Returns further commands that must accompany an edit. */
export type EditRule = (before: Project, after: Project) => readonly EditCommand[];

export interface ClipsAtWork {
  project: Project;
  clipIds: readonly string[];
}

/** Steps after `pauses` see the clips at their final length, because pauses have been cut by then. */
export const RENDER_ORDER = {
  /** Changes the picture itself. */
  source: 50,
  translation: 200,
  /** The title's place depends on the frame. */
  frame: 240,
  title: 250,
  person: 300,
  pauses: 400,
  /** Lines that lost words along with their pauses have no translation any more. */
  translationLeft: 450,
  narration: 500,
} as const;

export interface BatchWishes {
  /** Maps a clip's id to the language into which it is translated first. */
  translateTo?: Readonly<Record<string, string>>;
  /** Reports progress; `at` counts from 1. */
  onTranslating?(at: number, total: number): void;
  /** Reports that the picture of a clip is searched for faces, which can take minutes. */
  onLooking?(clipId: string): void;
  /** Only what is said, and when, is exported. Steps for the picture are left out, because they can take a minute. */
  wordsOnly?: boolean;
  /** Aborted when the user stops. What has been prepared until then is kept, and nothing more is asked for. */
  signal?: AbortSignal;
}

/**
 * Prepares clips for export. `held` maps the ids of clips that can't be exported to the reason. `measured` holds
 * automatic changes that make no undo step.
 */
export type RenderStep = (work: ClipsAtWork & BatchWishes) => Soon<{
  commands?: readonly EditCommand[];
  measured?: readonly AutomaticCommand[];
  held?: Readonly<Record<string, string>>;
}>;

export const NEW_CLIP_ORDER = {
  hook: 100,
  look: 200,
  music: 300,
  cover: 400,
  translation: 500,
  talk: 600,
  export: 700,
} as const;

export interface FlowApply {
  /** Commands that run after all others, in the same undo step. */
  after?: readonly EditCommand[];
  /** The origin reported in statistics, when the clips don't come from the usual screens. */
  from?: 'ranking';
  /** A message shown after the clips were added. */
  note?: string;
  exportNow?: boolean;
  translate?: { language: string };
  /** Arranges each new clip for two speakers when it is first opened. Not allowed with `exportNow`. */
  talk?: boolean;
  existingClipIds?: readonly string[];
}

export interface NewClipStep {
  /** Returns false to cancel, after telling the user why. */
  allows?(flow: FlowApply): Soon<boolean>;
  /** Commands for the new clips, part of the undo step that creates them. */
  commands?(work: ClipsAtWork, flow: FlowApply): Soon<readonly EditCommand[]>;
  /** Starts background work after the clips were added to the project. */
  start?(work: ClipsAtWork, flow: FlowApply): void;
}
