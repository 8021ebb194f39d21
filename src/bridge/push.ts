import type { Win } from '#platform/types.ts';
import { PUSHES, type PushChannelTo } from './bridge-table.ts';
import type { AskerEvent, Push } from './contract.ts';

/** Sends to the page whose request is running. Does nothing when that page is closed. */
export function pushToAsker<Channel extends PushChannelTo<'asker'>>(
  { sender }: Pick<AskerEvent, 'sender'>,
  channel: Channel,
  value: Push<Channel>,
): void {
  if (!sender.isDestroyed()) sender.send(channel, value);
}

interface PushTargets {
  windows(): readonly Win[];
  mainWindow(): Win | null;
}

export type PushToWindows = <Channel extends PushChannelTo<'main window' | 'all windows'>>(
  channel: Channel,
  value: Push<Channel>,
) => void;

/** Makes the function that sends pushes without a request. The bridge table says who receives each of them. */
export function createPush({ windows, mainWindow }: PushTargets): PushToWindows {
  return (channel, value) => {
    const targets = PUSHES.get(channel) === 'main window' ? [mainWindow()] : windows();
    for (const win of targets) if (win && !win.isDestroyed()) win.page.send(channel, value);
  };
}
