import { resolve } from 'node:path';
import { switchesOf } from '#kit/command-line.ts';

export interface StartSource {
  argv: readonly string[];
  env: Readonly<Record<string, string | undefined>>;
}

/**
 * Each switch has its value after an equals sign. The environment variable is used when the switch is absent or empty.
 */
const SWITCHES = {
  /** Folder of an isolated run, which doesn't touch the user's own data. */
  userDataDir: ['qx-user-data-dir', 'QX_DESKTOP_USER_DATA_DIR'],
  /** Folder that a smoke test uses for every save and folder dialog. */
  smokeOutputDir: ['qx-smoke-output-dir', 'QX_DESKTOP_SMOKE_OUTPUT_DIR'],
  videosDir: ['qx-videos-dir', 'QX_DESKTOP_VIDEOS_DIR'],
  renderPayloadPath: ['qx-render-payload', 'QX_DESKTOP_RENDER_PAYLOAD'],
  renderOutPath: ['qx-render-out', 'QX_DESKTOP_RENDER_OUT'],
  thumbnailPayloadPath: ['qx-export-thumbnail', 'QX_DESKTOP_EXPORT_THUMBNAIL'],
  stageCaptionsPath: ['qx-stage-captions', 'QX_DESKTOP_STAGE_CAPTIONS'],
} as const;

export type StartArgs = Readonly<Record<keyof typeof SWITCHES, string | null>>;

function getDesktopArgPath(name: string, variable: string, { argv, env }: StartSource): string | null {
  const start = `--${name}=`;
  const value =
    switchesOf(argv)
      .find((argument) => argument.startsWith(start))
      ?.slice(start.length) || env[variable];
  return value ? resolve(value) : null;
}

export function readStartArgs(source: StartSource): StartArgs {
  const read = Object.entries(SWITCHES).map(([key, [name, variable]]) => [
    key,
    getDesktopArgPath(name, variable, source),
  ]);
  return Object.fromEntries(read) as StartArgs;
}

export type HeadlessMode = 'stage-captions' | 'thumbnail' | 'render';

/** Returns null for a run with a window. A path for the output alone starts no job. */
export function headlessModeOf(args: StartArgs): HeadlessMode | null {
  if (!args.renderOutPath) return null;
  if (args.stageCaptionsPath) return 'stage-captions';
  if (args.thumbnailPayloadPath) return 'thumbnail';
  return args.renderPayloadPath ? 'render' : null;
}
