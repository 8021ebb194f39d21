import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test, vi } from 'vitest';
import { createOs, type OsOptions } from './os.ts';

setFlagsFromString('--expose-gc');
const collectGarbage: () => void = runInNewContext('gc');

test.each([false, true])(
  'a request can be stopped, however long ago it was made (hook: %s)',
  async (hooked) => {
    const server = createServer((request, response) => {
      if (request.url === '/begun') response.write(String(request.headers['x-own']));
    }).listen(0, '127.0.0.1');
    await once(server, 'listening');
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const hooks: OsOptions['hooks'] = [];
    const os = createOs({
      mainWindow: () => undefined,
      secrets: {} as OsOptions['secrets'],
      hooks,
      dialogFolders: vi.fn(),
    });
    const headers = (_url: string, given: Record<string, string>) => ({ ...given, 'x-own': '1' });
    if (hooked) os.hook('http', '127.0.0.1', { headers, status: () => {} });

    const hand = new AbortController();
    const silent = os.fetch(address, { method: 'POST', body: 'a', signal: hand.signal });
    const begun = await os.fetch(`${address}/begun`, { signal: hand.signal });
    const ends = [silent, begun.text()].map((end) => expect(end).rejects.toThrow('aborted'));
    for (let round = 0; round < 5; round += 1) {
      collectGarbage();
      await new Promise((next) => setTimeout(next, 10));
    }
    hand.abort();
    await Promise.all(ends);
    server.close();
  },
);
