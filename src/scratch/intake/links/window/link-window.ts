/** Opens the page that the user gave in a hidden window, and reads what it shows. It follows no links. */

import { setTimeout as pause } from 'node:timers/promises';
import { unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import type { WebWindow } from '#platform/types.ts';
import type { Variables } from '#shared/variables.ts';
import { EXTRACT_SOURCE, SCROLL_SOURCE } from './link-extract-source.ts';
import { cleanWindowResult, type WindowAnswer } from './window-answer.ts';

/** Time from creating the window to its result. */
const LINK_WINDOW_TIMEOUT_MS = 20_000;
/** Shortest time between two windows for the same host. */
const LINK_WINDOW_GAP_MS = 10_000;
const HOSTS_MAX = 200;
/** Waiting time after each scroll for pictures that load when they become visible. */
const SCROLL_PAUSE_MS = 700;
const SCROLLS = 2;

export const linkWindowOn = (env: Variables) => env.QX_SCRATCH_LINK_WINDOW !== '0';
export const plainUserAgentOn = (env: Variables) => env.QX_SCRATCH_LINK_PLAIN_UA !== '0';

const plainUserAgent = (userAgent: string) => userAgent.replace('HeadlessChrome/', 'Chrome/');

/** Time in milliseconds at which each host last had a window. */
export type HostTurns = Map<string, number>;

/** Time counts from this permission, whether or not the window succeeds. */
export function takeWindowTurn(turns: HostTurns, host: string, now: number): boolean {
  const last = turns.get(host);
  if (last !== undefined && now - last < LINK_WINDOW_GAP_MS) return false;
  turns.set(host, now);
  const [first] = turns.keys();
  if (turns.size > HOSTS_MAX) turns.delete(first!);
  return true;
}

interface LinkWindowOptions {
  createWindow(): WebWindow;
  url: string;
  timeoutMs?: number;
  signal?: AbortSignal;
  wait?(milliseconds: number): Promise<unknown>;
  plainUa?: boolean;
}

/** Every failure has the reason `blocked`. */
export async function openLinkWindow(options: LinkWindowOptions): Promise<WindowAnswer> {
  const { url, timeoutMs = LINK_WINDOW_TIMEOUT_MS, signal, wait = pause } = options;
  let window: WebWindow | undefined;

  async function read(): Promise<WindowAnswer> {
    signal?.throwIfAborted();
    window = options.createWindow();
    if (options.plainUa) await window.setUserAgent(plainUserAgent(await window.userAgent()));
    await window.load(url);
    for (let scroll = 0; scroll < SCROLLS; scroll += 1) {
      await window.run(SCROLL_SOURCE);
      await wait(SCROLL_PAUSE_MS);
    }
    return cleanWindowResult(await window.run(EXTRACT_SOURCE));
  }

  try {
    return await withTimeLimit(timeoutMs, signal, (limit) => unlessAborted(read(), limit));
  } catch {
    return { blocked: true };
  } finally {
    window?.destroy();
  }
}
