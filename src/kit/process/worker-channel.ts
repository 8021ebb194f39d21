interface WorkerChannel {
  /** False in a module that was started by hand. */
  readonly available: boolean;
  send(message: unknown): void;
  onMessage(listener: (message: unknown) => void): void;
  /** The core has ended: nobody waits for the result any more. */
  onDisconnect(listener: () => void): void;
}

/** A worker module's way back to the core that started it. */
export function workerChannel(): WorkerChannel {
  return {
    available: process.send !== undefined,
    send(message) {
      if (process.connected) process.send?.(message, undefined, undefined, () => {});
    },
    onMessage: (listener) => void process.on('message', listener),
    onDisconnect: (listener) => void process.on('disconnect', listener),
  };
}
