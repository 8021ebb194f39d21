import { ownChild, signalChild } from '#kit/process/children.ts';
import { spawn } from '#kit/process/programs.ts';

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

export function stayAwake(): () => void {
  const holder = HOLDERS[process.platform];
  if (!holder) throw new Error('Nothing keeps this system awake');
  const child = ownChild(spawn(...holder, { stdio: ['pipe', 'ignore', 'ignore'] })).on('error', () => {});
  return () => signalChild(child, 'SIGTERM');
}
