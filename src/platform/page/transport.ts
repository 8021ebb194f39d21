import type { Packr } from 'msgpackr';
import type { PageTransport } from '../types.ts';
import type { FromPage, PageSetup, ToPage } from './messages.ts';

export interface PageLink {
  transport: PageTransport;
  tell(message: FromPage): void;
  on<Kind extends ToPage['kind']>(
    kind: Kind,
    listener: (message: Extract<ToPage, { kind: Kind }>) => void,
  ): void;
}

/**
 * The page's side of the connection to the core. The text of this function is written into the document, so it must not
 * use anything outside itself.
 */
export function connectPage(packer: Packr, setup: PageSetup): PageLink {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const subscribers = new Map<string, Set<(value: unknown) => void>>();
  const listeners = new Map<string, (message: never) => void>();
  const files = new Map<number, File>();
  const unsent: FromPage[] = [];
  let lastId = 0;

  // The sockets open immediately, because a content policy further down in the document only applies to what comes
  // after it.
  const open = (lane: string) => {
    const socket = new WebSocket(`ws://${location.host}/socket?lane=${lane}&token=${setup.token}`);
    socket.binaryType = 'arraybuffer';
    socket.onmessage = ({ data }) => receive(packer.unpack(new Uint8Array(data)));
    return socket;
  };
  const main = open('main');
  open('bulk');
  main.onopen = () => {
    for (const message of unsent.splice(0)) tell(message);
  };
  main.onclose = () => {
    for (const { reject } of waiting.values()) reject(new Error('The connection to the application is lost'));
    waiting.clear();
  };

  function tell(message: FromPage): void {
    if (main.readyState === WebSocket.CONNECTING) unsent.push(message);
    else main.send(packer.pack(message) as Uint8Array<ArrayBuffer>);
  }

  function ask(message: (id: number) => FromPage): Promise<unknown> {
    lastId += 1;
    const id = lastId;
    return new Promise((resolve, reject) => {
      if (main.readyState > WebSocket.OPEN) throw new Error('The connection to the application is lost');
      waiting.set(id, { resolve, reject });
      try {
        tell(message(id));
      } catch (error) {
        waiting.delete(id);
        throw error;
      }
    });
  }

  function receive(message: ToPage): void {
    if (message.kind === 'answer') {
      const call = waiting.get(message.id);
      waiting.delete(message.id);
      if (message.error === undefined) call?.resolve(message.value);
      else call?.reject(new Error(message.error));
    } else if (message.kind === 'push') {
      for (const listener of [...(subscribers.get(message.channel) ?? [])]) {
        // An error in one listener must not keep the push from the others.
        try {
          listener(message.value);
        } catch (error) {
          reportError(error);
        }
      }
    } else {
      listeners.get(message.kind)?.(message as never);
    }
  }

  // The core gets files from this property, to ask the browser for their paths.
  Object.defineProperty(globalThis, setup.token, { value: files });

  return {
    tell,
    on: (kind, listener) => void listeners.set(kind, listener),
    transport: {
      platform: setup.platform,
      args: setup.args,
      invoke: (channel, ...args) => ask((id) => ({ kind: 'request', id, channel, args })),
      on(channel, listener) {
        // Wrapped in a new function, so that the same listener can subscribe more than once.
        const own = (value: unknown) => listener(value);
        const all = subscribers.get(channel) ?? new Set();
        subscribers.set(channel, all.add(own));
        return () => void all.delete(own);
      },
      async pathForFile(file) {
        let key = 0;
        try {
          return (await ask((id) => {
            key = id;
            files.set(id, file);
            return { kind: 'file-path', id };
          })) as string;
        } finally {
          files.delete(key);
        }
      },
    },
  };
}
