import type { Preventable } from './types.ts';

type Arguments<Listener> = Listener extends (...args: infer Args) => void ? Args : never;
type Without<Args, Last> = Args extends [...infer First, Last] ? First : never;

/** Calls listeners in the order of their registration. An error in one doesn't stop the others. */
export function createEvents<Events extends object>() {
  const listeners = new Map<keyof Events, Events[keyof Events][]>();

  function emit<Name extends keyof Events>(name: Name, ...args: Arguments<Events[Name]>): void {
    for (const listener of [...(listeners.get(name) ?? [])]) {
      try {
        (listener as (...args: unknown[]) => void)(...args);
      } catch (error) {
        // The error is thrown later, as an uncaught one, after the other listeners have run.
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }

  return {
    on<Name extends keyof Events>(name: Name, listener: Events[Name]): void {
      listeners.set(name, [...(listeners.get(name) ?? []), listener]);
    },
    has: (name: keyof Events) => listeners.has(name),
    emit,
    /** Announces something that listeners can prevent. Returns false when one of them did. */
    ask<Name extends keyof Events>(
      name: Name,
      ...args: Without<Arguments<Events[Name]>, Preventable>
    ): boolean {
      let goOn = true;
      const event: Preventable = {
        preventDefault: () => {
          goOn = false;
        },
      };
      emit(name, ...([...args, event] as Arguments<Events[Name]>));
      return goOn;
    },
  };
}
