// Tells the system what starts this installation: its entry in the menu of Linux, and links of its scheme. A link always
// comes as an argument behind "--".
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
  /** The installation's Node and the core's file. */
  command: readonly string[];
  installRoot: string;
  userDataDir: string;
  /** Where Linux keeps what the user has installed. */
  dataHome: string;
}

interface Registration {
  file?: { path: string; text: string };
  runs: [program: string, ...args: string[]][];
}

/** Not through the launcher: cmd.exe would read the link as a command line. */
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
  // A command is unescaped twice: as a text of the file, then by itself.
  const quoted = (path: string) => text(`"${path.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`);
  const launcher = join(installRoot, name);
  const [file, type] = [`${appId}.desktop`, `x-scheme-handler/${scheme}`];
  const lines = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${displayName}`,
    // GNOME looks for the program itself before it unescapes a "%" in its path.
    `Exec=env ${quoted(launcher)} -- %u`,
    // Hides the entry from menus once the folder is gone.
    `TryExec=${text(launcher)}`,
    `Icon=${text(join(appDir, 'ui', 'icon.svg'))}`,
    // By this class a dock knows the window as the application's.
    `StartupWMClass=${windowClassOf(name)}`,
    'Categories=AudioVideo;Video;AudioVideoEditing;',
    ...(scheme ? [`MimeType=${type};`] : []),
  ];
  return {
    file: { path: join(dataHome, 'applications', file), text: `${lines.join('\n')}\n` },
    runs: scheme ? [['xdg-mime', 'default', file, type]] : [],
  };
}

/** macOS sends a link as an Apple event, which Node can't hear. A small applet takes it and starts the launcher. */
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
  // Each change has the desktop read its whole menu anew.
  if (file && (await readFile(file.path, 'utf8').catch(() => '')) !== file.text) {
    await mkdir(dirname(file.path), { recursive: true });
    await replaceFile(file.path, file.text);
  }
  for (const [program, ...args] of runs) await run(program, args, { timeoutMs: RUN_MS });
}
