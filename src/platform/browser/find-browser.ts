import { posix, win32 } from 'node:path';

interface BrowserSearch {
  platform: NodeJS.Platform;
  env: Readonly<Record<string, string | undefined>>;
  home: string;
  exists(path: string): boolean;
}

const WINDOWS_ROOTS = ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'];
const WINDOWS_BROWSERS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];
const MAC_BROWSERS = ['Google Chrome', 'Microsoft Edge', 'Chromium'];
const LINUX_BROWSERS = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'microsoft-edge-stable',
  'microsoft-edge',
];

/**
 * The path of the browser that shows the windows; null when there is none. A browser that the user named is never
 * replaced by another.
 */
export function findBrowser({ platform, env, home, exists }: BrowserSearch): string | null {
  const named = env.QX_DESKTOP_BROWSER;
  if (named) return exists(named) ? named : null;
  return places().find(exists) ?? null;

  function places(): string[] {
    if (platform === 'win32') {
      const roots = WINDOWS_ROOTS.flatMap((name) => env[name] ?? []);
      return WINDOWS_BROWSERS.flatMap((browser) => roots.map((root) => win32.join(root, browser)));
    }
    if (platform === 'darwin') {
      const roots = ['/Applications', posix.join(home, 'Applications')];
      return MAC_BROWSERS.flatMap((name) =>
        roots.map((root) => posix.join(root, `${name}.app/Contents/MacOS/${name}`)),
      );
    }
    const folders = (env.PATH ?? '').split(':').filter(Boolean);
    return LINUX_BROWSERS.flatMap((name) => folders.map((folder) => posix.join(folder, name)));
  }
}
