import { execFile, spawnSync } from 'node:child_process';
import { statSync } from 'node:fs';
import { ownChild } from '#kit/process/children.ts';
import type { FileFilter, OpenDialogOptions, SaveDialogOptions } from '../types.ts';

interface DialogRequest extends OpenDialogOptions {
  save: boolean;
}

interface Program {
  command: string;
  args: string[];
  /** The scripts read what they show from here, so that no text of ours becomes part of a script. */
  env?: Record<string, string>;
}

/** Between the paths of an answer. No path of a user holds it. */
const SEPARATOR = '\u001f';

const WINDOWS_SCRIPT = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms
$o = $env:DESKTOP_DIALOG | ConvertFrom-Json
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
if ($o.folder) {
  $d = New-Object System.Windows.Forms.FolderBrowserDialog -Property @{ Description = $o.title; ShowNewFolderButton = $true }
  if ($o.defaultPath) { $d.SelectedPath = $o.defaultPath }
  if ($d.ShowDialog($owner) -eq 'OK') { [Console]::Write($d.SelectedPath) }
  exit
}
$d = if ($o.save) { New-Object System.Windows.Forms.SaveFileDialog } else { New-Object System.Windows.Forms.OpenFileDialog }
$d.Title = $o.title
if ($o.filters) {
  $d.Filter = ($o.filters | ForEach-Object { ($_.name -replace '\\|', ' ') + '|' + (($_.extensions | ForEach-Object { '*.' + $_ }) -join ';') }) -join '|'
}
if ($o.defaultPath) {
  if (Test-Path -LiteralPath $o.defaultPath -PathType Container) { $d.InitialDirectory = $o.defaultPath }
  else { $d.InitialDirectory = Split-Path -Parent $o.defaultPath; $d.FileName = Split-Path -Leaf $o.defaultPath }
}
if (-not $o.save) { $d.Multiselect = [bool]$o.several }
if ($d.ShowDialog($owner) -eq 'OK') { [Console]::Write($d.FileNames -join [char]31) }
`;

const MAC_SCRIPT = `
function run([text]) {
  const o = JSON.parse(text);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.activate();
  const isFolder = (path) => $.NSFileManager.defaultManager.fileExistsAtPath($(path).stringByAppendingString('/'));
  const options = { withPrompt: o.message || o.title };
  if (o.defaultPath) {
    const at = isFolder(o.defaultPath) ? o.defaultPath.length : o.defaultPath.lastIndexOf('/');
    if (at > 0) options.defaultLocation = Path(o.defaultPath.slice(0, at));
    if (o.save) options.defaultName = o.defaultPath.slice(at + 1);
  }
  if (!o.save && o.several) options.multipleSelectionsAllowed = true;
  const types = (o.filters || []).flatMap((filter) => filter.extensions);
  if (!o.save && !o.folder && types.length && !types.includes('*')) options.ofType = types;
  try {
    const chosen = o.save ? app.chooseFileName(options) : o.folder ? app.chooseFolder(options) : app.chooseFile(options);
    return [].concat(chosen).map(String).join('\\u001f');
  } catch (error) {
    if (error.errorNumber === -128) return '';
    throw error;
  }
}`;

/** GTK tells capital letters from small ones. */
const gtkFilter = ({ name, extensions }: FileFilter) => {
  const patterns = extensions.flatMap((each) =>
    each === '*' ? ['*'] : [`*.${each}`, `*.${each.toUpperCase()}`],
  );
  return `--file-filter=${name.replaceAll('|', ' ')} | ${patterns.join(' ')}`;
};

function dialogProgram(request: DialogRequest, platform: NodeJS.Platform): Program {
  const text = JSON.stringify(request);
  if (platform === 'darwin') {
    return { command: 'osascript', args: ['-l', 'JavaScript', '-e', MAC_SCRIPT, text] };
  }
  if (platform === 'win32') {
    return {
      command: 'powershell.exe',
      args: ['-NoProfile', '-STA', '-NonInteractive', '-Command', WINDOWS_SCRIPT],
      env: { DESKTOP_DIALOG: text },
    };
  }
  const args = ['--file-selection', `--title=${request.title}`, `--separator=${SEPARATOR}`];
  if (request.save) args.push('--save', '--confirm-overwrite');
  if (request.folder) args.push('--directory');
  if (request.several) args.push('--multiple');
  if (request.defaultPath) {
    // A folder is entered only when its path says that it is one.
    const isFolder = statSync(request.defaultPath, { throwIfNoEntry: false })?.isDirectory();
    args.push(`--filename=${request.defaultPath}${isFolder ? '/' : ''}`);
  }
  return { command: 'zenity', args: [...args, ...(request.filters ?? []).map(gtkFilter)] };
}

/**
 * Shows a file dialog of the system and answers the chosen paths, none when the user closed it. The signal closes it,
 * and the call then fails.
 */
function showDialog(request: DialogRequest, signal: AbortSignal): Promise<string[]> {
  const { command, args, env } = dialogProgram(request, process.platform);
  return new Promise((resolve, reject) => {
    const options = {
      env: { ...process.env, ...env },
      windowsHide: true,
      maxBuffer: 16 * 1024 * 1024,
      signal,
    };
    ownChild(
      execFile(command, args, options, (error, stdout, stderr) => {
        const closed = error?.code === 1 && command === 'zenity' && !stderr.includes('cannot open display');
        if (error && !closed) reject(error);
        else resolve(closed ? [] : stdout.replace(/\n$/, '').split(SEPARATOR).filter(Boolean));
      }),
    );
  });
}

export const openDialog = async (options: OpenDialogOptions, signal: AbortSignal) => {
  const filePaths = await showDialog({ ...options, save: false }, signal);
  return { canceled: filePaths.length === 0, filePaths };
};

export const saveDialog = async (options: SaveDialogOptions, signal: AbortSignal) => {
  const [filePath] = await showDialog({ ...options, save: true }, signal);
  return { canceled: filePath === undefined, filePath };
};

const WINDOWS_MESSAGE = `
Add-Type -AssemblyName System.Windows.Forms
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
[void][System.Windows.Forms.MessageBox]::Show($owner, $env:DESKTOP_TEXT, $env:DESKTOP_TITLE, 'OK', 'Warning')`;

const MAC_MESSAGE = `
function run([title, message]) {
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.activate();
  app.displayAlert(title, { message });
}`;

/** In the order in which they are tried. */
function messagePrograms(title: string, text: string): Program[] {
  if (process.platform === 'darwin') {
    return [{ command: 'osascript', args: ['-l', 'JavaScript', '-e', MAC_MESSAGE, title, text] }];
  }
  if (process.platform === 'win32') {
    const args = ['-NoProfile', '-STA', '-NonInteractive', '-Command', WINDOWS_MESSAGE];
    return [{ command: 'powershell.exe', args, env: { DESKTOP_TITLE: title, DESKTOP_TEXT: text } }];
  }
  // They refuse Korean arguments in a locale without UTF-8.
  const env = { LC_ALL: 'C.UTF-8' };
  return [
    {
      command: 'zenity',
      args: ['--warning', '--no-markup', '--width=440', `--title=${title}`, `--text=${text}`],
      env,
    },
    { command: 'kdialog', args: ['--title', title, '--sorry', text], env },
    { command: 'notify-send', args: [title, text], env },
  ];
}

export function showLastMessage(title: string, text: string): void {
  for (const { command, args, env } of messagePrograms(title, text)) {
    const { error } = spawnSync(command, args, { env: { ...process.env, ...env }, windowsHide: true });
    if (!error) return;
  }
}
