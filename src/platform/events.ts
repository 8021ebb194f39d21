import type { Preventable } from './types.ts';

type Arguments<Listener> = Listener extends (...args: infer Args) => void ? Args : never;
type Without<Args, Last> = Args extends [...infer First, Last] ? First : never;

/** Listeners in the order of their registration. One that throws doesn't keep the others from running. */
export function createEvents<Events extends object>() {
  const listeners = new Map<keyof Events, Events[keyof Events][]>();

  function emit<Name extends keyof Events>(name: Name, ...args: Arguments<Events[Name]>): void {
    for (const listener of [...(listeners.get(name) ?? [])]) {
      try {
        (listener as (...args: unknown[]) => void)(...args);
      } catch (error) {
        // It surfaces like any uncaught error, only not in the midst of the others' work.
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
    /** Tells of something that a listener may prevent, and answers whether it may go on. */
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
