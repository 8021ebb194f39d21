// Work that features add to a typed request, to a render and to the making of clips.
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import type { SayIntent, SayStep } from '#shared/say-types.ts';

type Soon<Value> = Value | Promise<Value>;

/** The project and the open clip as the earlier steps of the request have left them. */
interface IntentContext {
  project: Project;
  clip: Clip;
  cutsLocked: boolean;
  layersLocked: boolean;
}

/** It changes nothing itself: the commands of a whole request become one undo step. `why` makes a miss line. */
export type IntentRunner<Name extends SayIntent = SayIntent> = (
  step: SayStep<Name>,
  context: IntentContext,
) => Soon<{ commands: readonly EditCommand[]; line: string } | { why: string }>;

/** Returns what an edit must change besides. */
export type EditRule = (before: Project, after: Project) => readonly EditCommand[];

/** The project as the earlier steps have left it, and the clips that the work is about. */
export interface ClipsAtWork {
  project: Project;
  clipIds: readonly string[];
}

/** Pauses are cut at `pauses`: the steps behind it meet the clips at the length of their films. */
export const RENDER_ORDER = {
  precision: 100,
  translation: 200,
  title: 250,
  person: 300,
  pauses: 400,
  narration: 500,
} as const;

/** What a batch adds to the work of the steps. */
export interface BatchWishes {
  /** The language into which a clip is to be translated first, by the clip's id. */
  translateTo?: Readonly<Record<string, string>>;
  /** `at` counts from 1. */
  onTranslating?(at: number, total: number): void;
}

/**
 * Gets clips ready for a film. `held`: those that can't be made now, by id, each with its sentence. `measured`: what came
 * by itself and is no undo step.
 */
export type RenderStep = (work: ClipsAtWork & BatchWishes) => Soon<{
  commands?: readonly EditCommand[];
  measured?: readonly EditCommand[];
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

/** What the user chose together with the clips. */
export interface FlowApply {
  /** Applied behind all other commands, in the same step. */
  after?: readonly EditCommand[];
  /** How the clips are counted when they don't come from the screens that make and propose. */
  from?: 'ranking';
  /** The id of the template that was used. */
  look?: string;
  /** Said once the clips are there. */
  note?: string;
  exportNow?: boolean;
  translate?: { language: string };
  /** Each new clip is laid out for two people when it is opened. Not with `exportNow`. */
  talk?: boolean;
  /** Clips that were there before and are exported with the new ones. */
  existingClipIds?: readonly string[];
}

export interface NewClipStep {
  /** False: nothing is made, and the step has told the user why. */
  allows?(flow: FlowApply): Soon<boolean>;
  /** What the new clips get; it joins the undo step that makes them. */
  commands?(work: ClipsAtWork, flow: FlowApply): Soon<readonly EditCommand[]>;
  /** Starts what goes on after the clips are in the project. */
  start?(work: ClipsAtWork, flow: FlowApply): void;
}
