/**
 * Lists everything that the application is built from. To add a concern:
 *
 * 1. Write `concerns/<name>.ts` with one small function. It gets the core, builds the concern's stores, controllers and
 * clients from it, and returns what the application has to do for them: register their channels, stop their work.
 * 2. Add its row to CONCERNS below.
 * 3. Give what other concerns look up a slot in `core-slots.ts`, and fill it in that function.
 *
 * The rows are built from top to bottom, and their channels are registered in the same order. The church edition's row
 * comes last, and only in that edition. A concern that fails to build is logged, and so are those that depend on it.
 * The others start without them, and requests to a missing concern fail.
 */

import type { RequestFrame } from '#bridge/request-frame.ts';
import { buildAccount } from './concerns/account.ts';
import { AI_CONCERNS } from './concerns/ai.ts';
import { buildCaptionAlign } from './concerns/caption-align.ts';
import { CHANNEL_CONCERNS } from './concerns/channel.ts';
import { buildDownloads } from './concerns/downloads.ts';
import { buildEbooks } from './concerns/ebooks.ts';
import { buildEditExports } from './concerns/edit-exports.ts';
import { buildExports } from './concerns/exports.ts';
import { buildFaces } from './concerns/faces.ts';
import { buildFeedback } from './concerns/feedback.ts';
import { buildFinders } from './concerns/finders.ts';
import { buildFonts } from './concerns/fonts.ts';
import { buildHello } from './concerns/hello.ts';
import { buildLibrary } from './concerns/library.ts';
import { buildMusic } from './concerns/music.ts';
import { buildNarration } from './concerns/narration.ts';
import { buildPersonMasks } from './concerns/person-masks.ts';
import { buildPlates } from './concerns/plates.ts';
import { buildProjects } from './concerns/projects.ts';
import { buildRender } from './concerns/render.ts';
import { SCRATCH_CONCERNS } from './concerns/scratch.ts';
import { buildShell } from './concerns/shell.ts';
import { buildSourceMedia } from './concerns/source-media.ts';
import { buildSpeakers } from './concerns/speakers.ts';
import { buildStage } from './concerns/stage.ts';
import { buildStickers } from './concerns/stickers.ts';
import { buildStock } from './concerns/stock.ts';
import { buildTelemetry } from './concerns/telemetry.ts';
import { buildTemplates } from './concerns/templates.ts';
import { buildTools } from './concerns/tools.ts';
import { buildTranscribe } from './concerns/transcribe.ts';
import type { Core } from './core.ts';

export interface Concern {
  /** Registers the concern's channels. Only called in runs with a window. */
  register?(frame: RequestFrame): void;
  /** Called when the window is open. Starts timers and greets the server. */
  start?(): void;
  /** Called when the user quits and the windows are still open. Stops work whose result nobody needs any more. */
  stop?(): void;
  /** Resolves when the concern's own writes are on the disk. Quitting waits at most two seconds for this. */
  idle?(): Promise<unknown>;
  /** Called when the process ends. Only synchronous work is possible, such as removing a file. */
  end?(): void;
}

const CONCERNS: Readonly<Record<string, (core: Core) => Concern>> = {
  shell: buildShell,
  hello: buildHello,
  telemetry: buildTelemetry,
  account: buildAccount,
  feedback: buildFeedback,
  projects: buildProjects,
  library: buildLibrary,
  fonts: buildFonts,
  music: buildMusic,
  narration: buildNarration,
  sourceMedia: buildSourceMedia,
  stickers: buildStickers,
  templates: buildTemplates,
  stock: buildStock,
  transcribe: buildTranscribe,
  captionAlign: buildCaptionAlign,
  downloads: buildDownloads,
  personMasks: buildPersonMasks,
  finders: buildFinders,
  faces: buildFaces,
  plates: buildPlates,
  speakers: buildSpeakers,
  render: buildRender,
  stage: buildStage,
  tools: buildTools,
  exports: buildExports,
  editExports: buildEditExports,
  ebooks: buildEbooks,
  ...AI_CONCERNS,
  ...SCRATCH_CONCERNS,
  ...CHANNEL_CONCERNS,
};

export type Concerns = ReadonlyMap<string, Concern>;

export type ConcernRows = typeof CONCERNS;

export function buildConcerns(core: Core, ofEdition: ConcernRows = {}): Concerns {
  const built = new Map<string, Concern>();
  for (const [name, build] of Object.entries({ ...CONCERNS, ...ofEdition })) {
    attempt(core, name, () => built.set(name, build(core)));
  }
  return built;
}

/** Runs one concern's work and logs a failure, so that the other concerns continue. */
export function attempt(core: Pick<Core, 'log'>, name: string, work: () => unknown): void {
  try {
    work();
  } catch (error) {
    console.error(`${name} failed`, error);
    core.log('concern', `${name}: ${error instanceof Error ? error.message : error}`);
  }
}
