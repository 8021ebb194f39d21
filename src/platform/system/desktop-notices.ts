import type { ChildProcess } from 'node:child_process';
import { createInterface } from 'node:readline';
import { ownChild } from '#kit/process/children.ts';
import { execFile, spawn } from '#kit/process/programs.ts';
import { escapeHtml } from '#shared/html.ts';

const SERVICE = 'org.freedesktop.Notifications';
const PLACE = ['--session', '--dest', SERVICE, '--object-path', `/${SERVICE.replaceAll('.', '/')}`];
const NOTIFY = ['call', ...PLACE, '--timeout', '5', '--method', `${SERVICE}.Notify`];
const SHOWN_MS = 25_000;

interface Notice {
  title: string;
  body: string;
}

/** The arguments for `gdbus`, which shows the notice. With a `shownMs` of 0 it stays until the user closes it. */
export function noticeArgs(
  { title, body }: Notice,
  icon: string,
  actions: string,
  shownMs: number,
): string[] {
  // The text, unlike the title, is read as markup. Some desktops know no references for quotes.
  const plainBody = body.replace(/[&<>]/g, escapeHtml);
  // `gdbus` expects texts with quotes and escapes as in JSON.
  const [name, picture, text] = [title, icon, plainBody].map((each) => JSON.stringify(each));
  return [...NOTIFY, name!, '0', picture!, name!, text!, actions, '{}', String(shownMs)];
}

const gdbus = (args: readonly string[]): Promise<string> =>
  new Promise((done, failed) => {
    ownChild(execFile('gdbus', args, {}, (error, answer) => (error ? failed(error) : done(answer))));
  });

export type TellDesktop = (notice: Notice, onClick: () => void) => Promise<boolean>;

/**
 * Shows notices through Linux's own notification service, and returns whether it exists. Notices from the browser would
 * appear under the browser's name, with a button for its settings.
 */
export function createDesktopNotices(icon: string): TellDesktop {
  const clicks = new Map<string, () => void>();
  let listener: ChildProcess | null = null;

  /** Listens for clicks on notices. Runs only while a notice with a click handler is visible. */
  function listen(): void {
    if (listener) return;
    const child = ownChild(spawn('gdbus', ['monitor', ...PLACE], { stdio: ['ignore', 'pipe', 'ignore'] }));
    listener = child;
    child.on('error', () => {});
    createInterface(child.stdout).on('line', (line) => {
      const [, event, id = ''] = /\.(ActionInvoked|NotificationClosed) \(uint32 (\d+),/.exec(line) ?? [];
      const onClick = clicks.get(id);
      if (!onClick) return;
      clicks.delete(id);
      if (event === 'ActionInvoked') onClick();
      if (clicks.size > 0) return;
      child.kill();
      listener = null;
    });
  }

  return async (notice, onClick) => {
    const answer = await gdbus(noticeArgs(notice, icon, '["default", ""]', SHOWN_MS)).catch(() => '');
    const id = /uint32 (\d+)/.exec(answer)?.[1];
    if (!id) return false;
    clicks.set(id, onClick);
    listen();
    return true;
  };
}
