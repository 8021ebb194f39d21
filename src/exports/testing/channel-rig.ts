import { mkdtempSync, realpathSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { RequestFrame } from '#bridge/request-frame.ts';

/** For tests: a place to register channels, a page that sends requests, and an empty folder. */
export function channelRig() {
  const dir = realpathSync(mkdtempSync(join(tmpdir(), 'exports-')));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const handlers = new Map<string, unknown>();
  const frame: Pick<RequestFrame, 'registerTrustedShortsHandle'> = {
    registerTrustedShortsHandle: (channel, handler) => void handlers.set(channel, handler),
  };
  const pushed: unknown[] = [];
  const sender = { isDestroyed: () => false, send: (_channel: string, value: unknown) => pushed.push(value) };
  const ask = async (channel: string, request?: unknown) =>
    (handlers.get(`qx:shorts:${channel}`) as (...args: unknown[]) => Record<string, unknown>)(
      { sender },
      request,
    );
  return { dir, frame, ask, pushed };
}
