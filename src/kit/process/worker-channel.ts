interface WorkerChannel {
  /** False when the module was started by hand instead of by the core. */
  readonly available: boolean;
  send(message: unknown): void;
  onMessage(listener: (message: unknown) => void): void;
  /** Called when the core has ended, so that nobody waits for the result any more. */
  onDisconnect(listener: () => void): void;
}

/** The connection from a worker module to the core that started it. */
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
