import type { FileFilter, OpenDialogOptions } from '../types.ts';
import { noticeArgs } from './desktop-notices.ts';

export interface DialogRequest extends OpenDialogOptions {
  save: boolean;
}

interface Program {
  command: string;
  args: string[];
  /** Variables with the texts for the dialog's script. Texts are never inserted into the script itself. */
  env?: Record<string, string>;
}

interface DialogProgram extends Program {
  /** The character between the paths in the program's output. */
  separator: string;
  /** The program ends with code 1 when the user closes the dialog. */
  failsWhenClosed?: boolean;
}

/** A character that never occurs in a user's paths. */
const SEPARATOR = '\u001f';

/** Windows draws the windows of this program small and enlarges their picture, unless it says that it can scale. */
const WINDOWS_SCALING = `
try {
  $screen = Add-Type -PassThru -Name Screen -Namespace Desktop -MemberDefinition '[DllImport("user32.dll")] public static extern bool SetProcessDPIAware();'
  [void]$screen::SetProcessDPIAware()
} catch {}
`;

const WINDOWS_SCRIPT = `
$ErrorActionPreference = 'Stop'
${WINDOWS_SCALING}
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
  const isFolder = (path) => {
    const folder = Ref();
    return $.NSFileManager.defaultManager.fileExistsAtPathIsDirectory(path, folder) && Boolean(folder[0]);
  };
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

/** File patterns in small and capital letters, because Linux's dialogs distinguish them. */
const patternsOf = ({ extensions }: FileFilter) =>
  extensions.flatMap((each) => (each === '*' ? ['*'] : [`*.${each}`, `*.${each.toUpperCase()}`])).join(' ');

function zenity(request: DialogRequest): DialogProgram {
  const { title, save, folder, several, defaultPath, filters = [] } = request;
  const args = ['--file-selection', `--title=${title}`, `--separator=${SEPARATOR}`];
  if (save) args.push('--save', '--confirm-overwrite');
  if (folder) args.push('--directory');
  if (several) args.push('--multiple');
  // zenity opens a folder only when its path ends with a slash.
  if (defaultPath) args.push(`--filename=${defaultPath}${save ? '' : '/'}`);
  args.push(
    ...filters.map((each) => `--file-filter=${each.name.replaceAll('|', ' ')} | ${patternsOf(each)}`),
  );
  return { command: 'zenity', args, separator: SEPARATOR, failsWhenClosed: true };
}

function kdialog(request: DialogRequest): DialogProgram {
  const { title, save, folder, several, defaultPath = '.', filters = [] } = request;
  const args = ['--title', title];
  if (several) args.push('--multiple', '--separate-output');
  if (folder) args.push('--getexistingdirectory', defaultPath);
  else {
    const names = filters.map((each) => `${each.name.replaceAll(/[|()]/g, ' ')} (${patternsOf(each)})`);
    args.push(save ? '--getsavefilename' : '--getopenfilename', defaultPath, names.join('|'));
  }
  return { command: 'kdialog', args, separator: '\n', failsWhenClosed: true };
}

/** Puts the dialog program of the current desktop first. */
const inDesktopsOrder = <Item>(gnome: Item, kde: Item): Item[] =>
  /KDE/i.test(process.env.XDG_CURRENT_DESKTOP ?? '') ? [kde, gnome] : [gnome, kde];

/** The programs that can show the dialog, in the order in which they are tried. */
export function dialogPrograms(request: DialogRequest): DialogProgram[] {
  const text = JSON.stringify(request);
  if (process.platform === 'darwin') {
    const args = ['-l', 'JavaScript', '-e', MAC_SCRIPT, text];
    return [{ command: 'osascript', args, separator: SEPARATOR }];
  }
  if (process.platform === 'win32') {
    const args = ['-NoProfile', '-STA', '-NonInteractive', '-Command', WINDOWS_SCRIPT];
    return [{ command: 'powershell.exe', args, env: { DESKTOP_DIALOG: text }, separator: SEPARATOR }];
  }
  return inDesktopsOrder(zenity(request), kdialog(request));
}

const WINDOWS_MESSAGE = `${WINDOWS_SCALING}Add-Type -AssemblyName System.Windows.Forms
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
[void][System.Windows.Forms.MessageBox]::Show($owner, $env:DESKTOP_TEXT, $env:DESKTOP_TITLE, 'OK', 'Warning')`;

const MAC_MESSAGE = `
function run([title, message]) {
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.activate();
  app.displayAlert(title, { message });
}`;

/** The programs that can show a message, in the order in which they are tried. */
export function messagePrograms(title: string, text: string): Program[] {
  if (process.platform === 'darwin') {
    return [{ command: 'osascript', args: ['-l', 'JavaScript', '-e', MAC_MESSAGE, title, text] }];
  }
  if (process.platform === 'win32') {
    const args = ['-NoProfile', '-STA', '-NonInteractive', '-Command', WINDOWS_MESSAGE];
    return [{ command: 'powershell.exe', args, env: { DESKTOP_TITLE: title, DESKTOP_TEXT: text } }];
  }
  // These programs refuse Korean arguments without a UTF-8 locale.
  const env = { LC_ALL: 'C.UTF-8' };
  const zenity = ['--warning', '--no-markup', '--width=440', `--title=${title}`, `--text=${text}`];
  return [
    ...inDesktopsOrder<Program>(
      { command: 'zenity', args: zenity, env },
      { command: 'kdialog', args: ['--title', title, '--sorry', text], env },
    ),
    // Shows the message as a notice. Every desktop has this program, even if it has none of the others.
    { command: 'gdbus', args: noticeArgs({ title, body: text }, '', '[]', 0), env },
  ];
}
