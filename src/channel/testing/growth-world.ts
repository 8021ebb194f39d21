import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { createOwnServer } from '#server/own-server.ts';

/** For tests: a store's file in a separate folder, and a clock that the test controls. */
export function storePlace() {
  const folder = mkdtempSync(join(tmpdir(), 'channel-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 9 }));
  const filePath = join(folder, 'store.json');
  const clock = { ms: Date.parse('2026-03-01T00:00:00Z') };
  return {
    filePath,
    clock,
    now: () => clock.ms,
    time: (offsetMs = 0) => new Date(clock.ms + offsetMs).toISOString(),
    onDisk: () => readFileSync(filePath, 'utf8'),
    backups: () => readdirSync(folder).filter((name) => name.endsWith('.bak')),
  };
}

/** For tests: a server with these features. `asked` contains all requests except those for its status. */
export function serverWith(features: string[], answer: (json: Record<string, unknown>) => Response) {
  const asked: { query: string; json: Record<string, unknown>; hasToken: boolean }[] = [];
  const fetchImpl: typeof fetch = async (url, init) => {
    const { pathname, search } = new URL(String(url));
    if (pathname === '/api/health') return Response.json({ features });
    const json = JSON.parse(String(init?.body ?? '{}'));
    asked.push({ query: search, json, hasToken: new Headers(init?.headers).has('authorization') });
    return answer(json);
  };
  return {
    asked,
    server: createOwnServer({ baseUrl: 'https://own.test', getAccessToken: async () => 'token', fetchImpl }),
  };
}
