import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { createConnection } from './connection.ts';

test('what is said while a new document is on its way reaches it', () => {
  const connection = createConnection({ answer() {}, hear() {} });
  const socketOf = () => Object.assign(new EventEmitter(), { send: vi.fn(), close: vi.fn() });
  const [last, next] = [socketOf(), socketOf()];
  connection.begin();
  connection.connect(last as unknown as WebSocket, 'main', '');
  connection.begin();
  connection.send({ kind: 'modal', on: true });
  connection.connect(next as unknown as WebSocket, 'main', '');
  expect([last.send, next.send].map(({ mock }) => mock.calls.length)).toEqual([0, 1]);
});
