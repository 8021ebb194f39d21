/*
 * Turns the bridge table into the object that the page calls. `methodsOf` walks the table: a
 * request row becomes a function that invokes its channel with arguments shaped by `argumentsOf`,
 * and a push row becomes a function that subscribes a listener and returns the way to leave.
 */
import type { PageTransport } from '#platform/types.ts';
import { asRecord } from '#shared/record.ts';
import {
  BRIDGE,
  type BridgeTree,
  isPushRow,
  isRow,
  type PushChannel,
  type PushRow,
  type RequestRow,
  type Sends,
} from './bridge-table.ts';
import type { QxDesktop } from './contract.ts';

const CHURCH_ARGUMENT = '--qx-flavor=church';

const ARGUMENTS: Record<Extract<Sends, string>, (...given: unknown[]) => unknown[]> = {
  nothing: () => [],
  payload: (payload) => [payload],
  'payload or null': (payload) => [payload ?? null],
  both: (first, second) => [first, second],
  'empty record': () => [{}],
  'text id': (payload) => {
    const id = asRecord(payload)?.id;
    // An id that isn't text is dropped along with all other fields: `{ id: 7 }` gives `{}`, and `{
    // id: 'a', more: 1 }` gives `{ id: 'a' }`.
    return [typeof id === 'string' ? { id } : {}];
  },
};

/** Pushes whose value is changed before listeners get it. */
const PUSHED: { [Channel in PushChannel]?: (value: unknown) => unknown } = {
  'qx:shorts:auto-draft:window-hidden': (value) => ({ rendering: asRecord(value)?.rendering === true }),
};

function argumentsOf(sends: Sends, given: unknown[]): unknown[] {
  return typeof sends === 'string'
    ? ARGUMENTS[sends](...given)
    : [Object.fromEntries(sends.map((name, index) => [name, given[index]]))];
}

/** Builds the page's `qxDesktop` from the bridge table. It has no state and checks nothing; that is the core's task. */
export function createPageBridge(transport: PageTransport): QxDesktop {
  const request =
    ([channel, sends]: RequestRow) =>
    (...given: unknown[]) =>
      transport.invoke(channel, ...argumentsOf(sends, given));

  const subscription = ([channel]: PushRow) => {
    const change = PUSHED[channel as PushChannel];
    return (listener: unknown) => {
      // The caller can call the result in any case, even when no listener was registered.
      if (typeof listener !== 'function') return () => {};
      return transport.on(channel, (value) => listener(change ? change(value) : value));
    };
  };

  const methodsOf = (tree: BridgeTree): Readonly<Record<string, unknown>> =>
    Object.freeze(
      Object.fromEntries(
        Object.entries(tree).map(([name, member]) => {
          // A member that isn't a row is a group of further rows, and its methods are frozen
          // before the group around it.
          if (!isRow(member)) return [name, methodsOf(member)];
          return [name, isPushRow(member) ? subscription(member) : request(member)];
        }),
      ),
    );

  // The church part is split off first, so that it appears just when the argument is present.
  // `shorts` is already frozen, so it's copied below to take one more method.
  const { church, ...others } = BRIDGE;
  const { shorts, ...namespaces } = methodsOf(others);
  return Object.freeze({
    platform: transport.platform,
    ...(transport.args.includes(CHURCH_ARGUMENT) && { church: methodsOf(church) }),
    ...namespaces,
    shorts: Object.freeze({
      ...(shorts as object),
      getPathForFile: (file: File) => transport.pathForFile(file),
    }),
  }) as unknown as QxDesktop;
}
