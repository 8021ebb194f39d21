import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { DevModels } from '../dev-models.ts';

/** "broken" ends the connection halfway. "wrong" sends different bytes of the same length. */
type Fault = 'down' | 'broken' | 'wrong' | null;

/** Serves replacement models by manifest id on a local address. `file` is the path for the variable `QX_DEV_MODELS`. */
export async function startModelHost(models: Record<string, Buffer>, folder: string) {
  const state = { fault: null as Fault, requests: [] as { id: string; from: number }[] };
  const server = createServer((request, response) => {
    const id = request.url!.slice(1);
    const from = Number(/^bytes=(\d+)-/.exec(request.headers.range ?? '')?.[1] ?? 0);
    state.requests.push({ id, from });
    if (state.fault === 'down') return void response.writeHead(503).end();
    const rest = models[id]!.subarray(from);
    response.writeHead(from > 0 ? 206 : 200, { 'content-length': rest.length });
    if (state.fault === 'broken')
      response.write(rest.subarray(0, rest.length >> 1), () => response.socket?.end());
    else response.end(state.fault === 'wrong' ? Buffer.alloc(rest.length) : rest);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');

  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const rows: DevModels = {};
  for (const [id, bytes] of Object.entries(models)) {
    const sha256 = createHash('sha256').update(bytes).digest('hex');
    rows[id] = { url: `${origin}/${id}`, sizeBytes: bytes.length, sha256 };
  }
  const file = join(folder, 'dev-models.json');
  await writeFile(file, JSON.stringify(rows));
  return Object.assign(state, {
    file,
    close() {
      server.closeAllConnections();
      server.close();
    },
  });
}
