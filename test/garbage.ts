import { type BridgeTree, isPushRow, isRow } from '#bridge/bridge-table.ts';
import type { App } from './harness.ts';

/** Channels that open a dialog, return all fonts or draw a picture, whatever they receive. */
const LEFT_OUT = [
  'church:photo-pick',
  'church:worship-files',
  'qx:shorts:save-cover-image',
  'qx:shorts:stage:fonts',
];

interface Method {
  channel: string;
  path: string[];
}

const methodsOf = (tree: BridgeTree, path: string[] = []): Method[] =>
  Object.entries(tree).flatMap(([name, member]) => {
    if (!isRow(member)) return methodsOf(member, [...path, name]);
    const [channel, sends] = member;
    const takesNothing = isPushRow(member) || sends === 'nothing';
    return takesNothing || LEFT_OUT.includes(channel) ? [] : { channel, path: [...path, name] };
  });

/**
 * Sends invalid payloads to every method of the bridge that takes one. Returns the channels that reported a success.
 */
export function sendGarbage({ page }: App, bridge: BridgeTree): Promise<string[]> {
  return page.evaluate(async (methods) => {
    const fields = {
      id: {},
      projectId: 'nobody',
      videoPath: '../x',
      path: ['/etc/hostname'],
      url: 'file:///',
    };
    const pleased = new Set<string>();
    for (const garbage of [undefined, 7, '../../x\0', [null, 7, {}], fields]) {
      await Promise.all(
        methods.map(async ({ channel, path }) => {
          // biome-ignore lint/suspicious/noExplicitAny: no type fits what nobody would send.
          const method = path.reduce((tree: any, name) => tree[name], qxDesktop);
          const answer = await method(garbage, garbage).catch(() => null);
          if (answer?.ok === true) pleased.add(channel);
        }),
      );
    }
    return [...pleased].sort();
  }, methodsOf(bridge));
}
