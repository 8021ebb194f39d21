import { Packr } from 'msgpackr';
import type { WebSocket } from 'ws';
import type { FromPage, PageQuestion, ToPage } from '../page/messages.ts';
import { PACKING } from './document-head.ts';

/** Each document opens one socket for each. */
export const LANES = ['main', 'bulk'] as const;
/** Larger answers take a lane of their own, where they hold nothing else up. */
const BULK_BYTES = 256 * 1024;

const packer = new Packr(PACKING);

/** Null for a frame that is no message. An error here would stop the socket from reading the frames after it. */
function unpack(data: Buffer): FromPage | null {
  try {
    return packer.unpack(data) as FromPage | null;
  } catch {
    return null;
  }
}

interface ConnectionOptions {
  /** Answers the value for a request, or throws. Called in the order in which the page asked. */
  answer(question: PageQuestion, url: string): unknown;
  hear(message: Exclude<FromPage, PageQuestion>): void;
}

export type Connection = ReturnType<typeof createConnection>;

/** The core's end of a window's connection. It outlives the documents: each new one takes the place of the last. */
export function createConnection({ answer, hear }: ConnectionOptions) {
  const sockets = new Map<string, WebSocket>();
  /** What is said between a document's begin and its first socket. */
  let early: Uint8Array[] | null = null;

  const write = (data: Uint8Array) => {
    const main = sockets.get('main');
    if (main) main.send(data);
    else early?.push(data);
  };

  async function settle(message: PageQuestion, url: string) {
    const asked = sockets.get('main');
    let data: Uint8Array;
    try {
      data = packer.pack({
        kind: 'answer',
        id: message.id,
        value: await answer(message, url),
      } satisfies ToPage);
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      data = packer.pack({ kind: 'answer', id: message.id, error: text } satisfies ToPage);
    }
    // Another document wouldn't know what the answer is for.
    if (sockets.get('main') !== asked) return;
    const bulk = data.length > BULK_BYTES ? sockets.get('bulk') : undefined;
    if (bulk?.readyState === bulk?.OPEN && bulk) bulk.send(data);
    else write(data);
  }

  return {
    /** A new document is on its way. */
    begin(): void {
      early = [];
      for (const socket of sockets.values()) socket.close();
      sockets.clear();
    },

    connect(socket: WebSocket, lane: string, url: string): void {
      sockets.set(lane, socket);
      // A page that vanishes breaks its sockets; that is no error.
      socket.on('error', () => {});
      if (lane !== 'main') return;
      for (const data of early?.splice(0) ?? []) socket.send(data);
      early = null;
      socket.on('message', (data: Buffer) => {
        const message = unpack(data);
        if (!message) return;
        if (message.kind === 'request' || message.kind === 'file-path') void settle(message, url);
        else hear(message);
      });
    },

    isOpen: () => sockets.get('main')?.readyState === 1,
    send: (message: ToPage) => write(packer.pack(message)),
  };
}
