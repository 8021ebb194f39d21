import type { ChildProcess } from 'node:child_process';
import { ownChild, signalChild } from '#kit/process/children.ts';
import { spawn } from '#kit/process/programs.ts';
import type { Os } from '../types.ts';

const WINDOWS_SCRIPT = `
$power = Add-Type -PassThru -Name Power -Namespace Desktop -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
[void]$power::SetThreadExecutionState([uint32]'0x80000001')
[void][Console]::In.ReadLine()
`;

/**
 * Programs that keep the computer awake. Each runs until its input closes, which happens when the core ends in any way.
 */
const HOLDERS: Partial<Record<NodeJS.Platform, [string, string[]]>> = {
  darwin: ['caffeinate', ['-i', 'cat']],
  linux: ['systemd-inhibit', ['--what=sleep:idle', '--mode=block', 'cat']],
  win32: ['powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', WINDOWS_SCRIPT]],
};

export function createPower(): Os['power'] {
  const holds = new Map<number, ChildProcess>();
  let lastId = 0;
  return {
    start() {
      const holder = HOLDERS[process.platform];
      if (!holder) throw new Error('Nothing keeps this system awake');
      lastId += 1;
      const id = lastId;
      const child = ownChild(spawn(...holder, { stdio: ['pipe', 'ignore', 'ignore'] }));
      holds.set(id, child);
      child.on('error', () => holds.delete(id)).on('exit', () => holds.delete(id));
      return id;
    },
    stop(id) {
      const child = holds.get(id);
      holds.delete(id);
      if (child) signalChild(child, 'SIGTERM');
    },
    isStarted: (id) => holds.has(id),
  };
}
