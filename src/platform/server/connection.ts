import { Packr } from 'msgpackr';
import type { WebSocket } from 'ws';
import type { FromPage, PageQuestion, ToPage } from '../page/messages.ts';
import { PACKING } from './document-head.ts';

/** Each document opens one socket for every lane. */
export const LANES = ['main', 'bulk'] as const;
/** Answers larger than this are sent in a separate lane, so that they don't delay others. */
const BULK_BYTES = 256 * 1024;

const packer = new Packr(PACKING);

/** Null for invalid data. An exception here would keep the socket from reading later messages. */
function unpack(data: Buffer): FromPage | null {
  try {
    return packer.unpack(data) as FromPage | null;
  } catch {
    return null;
  }
}

interface ConnectionOptions {
  /**
   * Returns the answer to a request, or throws. Called in the order in which the page sent the requests. `isWaiting`
   * tells whether the document that asked can still receive the answer.
   */
  answer(question: PageQuestion, url: string, isWaiting: () => boolean): unknown;
  hear(message: Exclude<FromPage, PageQuestion>): void;
}

export type Connection = ReturnType<typeof createConnection>;

/** The core's side of the connection to a window. It stays when the window loads another document. */
export function createConnection({ answer, hear }: ConnectionOptions) {
  const sockets = new Map<string, WebSocket>();
  /** Messages that are sent after a document has begun to load but before its socket is open. */
  let early: Uint8Array[] | null = null;

  const write = (data: Uint8Array) => {
    const main = sockets.get('main');
    if (main) main.send(data);
    else early?.push(data);
  };

  async function settle(message: PageQuestion, url: string) {
    const asked = sockets.get('main');
    // Another document didn't send the request.
    const isWaiting = () => sockets.get('main') === asked;
    let data: Uint8Array;
    try {
      data = packer.pack({
        kind: 'answer',
        id: message.id,
        value: await answer(message, url, isWaiting),
      } satisfies ToPage);
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      data = packer.pack({ kind: 'answer', id: message.id, error: text } satisfies ToPage);
    }
    if (!isWaiting()) return;
    const bulk = data.length > BULK_BYTES ? sockets.get('bulk') : undefined;
    if (bulk?.readyState === bulk?.OPEN && bulk) bulk.send(data);
    else write(data);
  }

  return {
    /** Called when a new document begins to load. */
    begin(): void {
      early = [];
      for (const socket of sockets.values()) socket.close();
      sockets.clear();
    },

    connect(socket: WebSocket, lane: string, url: string): void {
      sockets.set(lane, socket);
      // When a page ends, its sockets report an error, which can be ignored.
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
