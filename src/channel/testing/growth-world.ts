import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { createOwnServer } from '#server/own-server.ts';

/** A store's file in a folder of its own, and a clock that the test moves. */
export function storePlace() {
  const folder = mkdtempSync(join(tmpdir(), 'channel-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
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

/** The own server with these features. `asked` holds everything but the health requests. */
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
