import type { Win } from '#platform/types.ts';
import { PUSHES, type PushChannelTo } from './bridge-table.ts';
import type { AskerEvent, Push } from './contract.ts';

/** To the page whose request is running; nothing is sent when it is gone. */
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

/** Pushes that belong to no request. The bridge table tells who receives each. */
export function createPush({ windows, mainWindow }: PushTargets): PushToWindows {
  return (channel, value) => {
    const targets = PUSHES.get(channel) === 'main window' ? [mainWindow()] : windows();
    for (const win of targets) if (win && !win.isDestroyed()) win.page.send(channel, value);
  };
}
