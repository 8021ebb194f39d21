// Registers the application with the system: for links of its scheme, and on Linux also in the menu. The system then
// passes a link as an argument after "--".
import { mkdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { Installation } from '../types.ts';
import { windowClassOf } from '../window-class.ts';

const RUN_MS = 15_000;

export interface InstallationPlaces {
  platform: NodeJS.Platform;
  appDir: string;
  /** The path of the installation's Node program and that of the core's main file. */
  command: readonly string[];
  installRoot: string;
  userDataDir: string;
  /** Linux's folder for applications that the user installed. */
  dataHome: string;
}

interface Registration {
  file?: { path: string; text: string };
  runs: [program: string, ...args: string[]][];
}

/** Windows starts Node directly for links. The launcher runs in cmd.exe, which would interpret the link as commands. */
function onWindows({ scheme, name }: Installation, { command }: InstallationPlaces): Registration {
  if (!scheme) return { runs: [] };
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  const start = `${command.map((path) => `"${path}"`).join(' ')} -- "%1"`;
  return {
    runs: [
      ['reg', 'add', key, '/ve', '/d', `URL:${name}`, '/f'],
      ['reg', 'add', key, '/v', 'URL Protocol', '/d', '', '/f'],
      ['reg', 'add', `${key}\\shell\\open\\command`, '/ve', '/d', start, '/f'],
    ],
  };
}

function onLinux(
  { scheme, name, displayName, appId }: Installation,
  { appDir, installRoot, dataHome }: InstallationPlaces,
): Registration {
  const text = (value: string) => value.replaceAll('\\', '\\\\');
  // The path is escaped twice: the file format and the command each remove one level.
  const quoted = (path: string) => text(`"${path.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`);
  const launcher = join(installRoot, name);
  const [file, type] = [`${appId}.desktop`, `x-scheme-handler/${scheme}`];
  const lines = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${displayName}`,
    // `env` starts the launcher, because GNOME checks the first program of the command without unescaping a "%" in its
    // path.
    `Exec=env ${quoted(launcher)} -- %u`,
    // Hides the menu entry when the application's folder no longer exists.
    `TryExec=${text(launcher)}`,
    `Icon=${text(join(appDir, 'ui', 'icon.svg'))}`,
    // The dock uses this class to recognise the application's window.
    `StartupWMClass=${windowClassOf(name)}`,
    'Categories=AudioVideo;Video;AudioVideoEditing;',
    ...(scheme ? [`MimeType=${type};`] : []),
  ];
  return {
    file: { path: join(dataHome, 'applications', file), text: `${lines.join('\n')}\n` },
    runs: scheme ? [['xdg-mime', 'default', file, type]] : [],
  };
}

/**
 * macOS sends links as Apple events, which Node can't receive. A small applet receives them and starts the launcher.
 */
function onMac(
  { scheme, name, appId }: Installation,
  { installRoot, userDataDir }: InstallationPlaces,
): Registration {
  if (!scheme) return { runs: [] };
  const applet = join(userDataDir, `${name} Link.app`);
  const id = `${appId}.link`;
  const launcher = JSON.stringify(join(installRoot, 'Contents', 'MacOS', name));
  const script = [
    'on open location theLink',
    `do shell script (quoted form of ${launcher}) & " -- " & (quoted form of theLink) & " >/dev/null 2>&1 &"`,
    'end open location',
  ];
  const info = {
    CFBundleIdentifier: id,
    CFBundleURLTypes: [{ CFBundleURLSchemes: [scheme] }],
    LSUIElement: true,
  };
  const register = `ObjC.import('CoreServices');
    $.LSRegisterURL($.NSURL.fileURLWithPath(${JSON.stringify(applet)}), true);
    $.LSSetDefaultHandlerForURLScheme($('${scheme}'), $('${id}'));`;
  return {
    runs: [
      ['osacompile', '-o', applet, ...script.flatMap((line) => ['-e', line])],
      ...Object.entries(info).map(([key, value]): Registration['runs'][number] => [
        'plutil',
        '-replace',
        key,
        '-json',
        JSON.stringify(value),
        join(applet, 'Contents', 'Info.plist'),
      ]),
      ['codesign', '--force', '--sign', '-', applet],
      ['osascript', '-l', 'JavaScript', '-e', register],
    ],
  };
}

export async function registerInstallation(
  installation: Installation,
  places: InstallationPlaces,
  run = runProcess,
): Promise<void> {
  const describe = places.platform === 'win32' ? onWindows : places.platform === 'darwin' ? onMac : onLinux;
  const { file, runs } = describe(installation, places);
  // The file is written only when it differs, because the desktop reloads its whole menu after each change.
  if (file && (await readFile(file.path, 'utf8').catch(() => '')) !== file.text) {
    await mkdir(dirname(file.path), { recursive: true });
    await replaceFile(file.path, file.text);
  }
  for (const [program, ...args] of runs) await run(program, args, { timeoutMs: RUN_MS });
}
