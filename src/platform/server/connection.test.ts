/*
 * Runs the connection on event emitters with mocked methods instead of real sockets, to check its
 * queue between documents and its handling of bad frames.
 */
import { EventEmitter } from 'node:events';
import { Packr } from 'msgpackr';
import { expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { createConnection } from './connection.ts';
import { PACKING } from './document-head.ts';

test('what is said while a new document is on its way reaches it', () => {
  const connection = createConnection({ answer() {}, hear() {} });
  const socketOf = () => Object.assign(new EventEmitter(), { send: vi.fn(), close: vi.fn() });
  const [last, next] = [socketOf(), socketOf()];
  connection.begin();
  connection.connect(last as unknown as WebSocket, 'main', '');
  connection.begin();
  // The second begin() has closed and dropped the first socket, so this message is queued until
  // the next main socket connects: 0 sends on the old one, 1 on the new.
  connection.send({ kind: 'modal', on: true });
  connection.connect(next as unknown as WebSocket, 'main', '');
  expect([last.send, next.send].map(({ mock }) => mock.calls.length)).toEqual([0, 1]);
});

test('a frame that is no message costs only itself', () => {
  const answer = vi.fn();
  const socket = Object.assign(new EventEmitter(), { send: vi.fn() });
  createConnection({ answer, hear() {} }).connect(socket as unknown as WebSocket, 'main', '');
  const packer = new Packr(PACKING);
  const request = packer.pack({ kind: 'request', id: 1, channel: 'echo', args: [] });
  for (const frame of [request.subarray(0, 9), packer.pack(null), request]) socket.emit('message', frame);
  // The cut-off request and the null are dropped. The answer function is called while the frame is
  // emitted, so nothing needs awaiting.
  expect(answer).toHaveBeenCalledOnce();
});
