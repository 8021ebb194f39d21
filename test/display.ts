import { spawn } from 'node:child_process';
import { once } from 'node:events';

/** Starts a virtual display, for tests that need a real window. */
export async function startDisplay(): Promise<{ name: string; close(): void }> {
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1440x900x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [number] = await once(server.stdout, 'data');
  return { name: `:${String(number).trim()}`, close: () => void server.kill() };
}
