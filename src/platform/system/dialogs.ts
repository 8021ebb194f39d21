import { ownChild } from '#kit/process/children.ts';
import { execFile, spawnSync } from '#kit/process/programs.ts';
import { type DialogRequest, dialogPrograms, messagePrograms } from './dialog-programs.ts';

/** The system has no program that shows file dialogs. */
export class NoDialogProgram extends Error {}

type DialogProgram = ReturnType<typeof dialogPrograms>[number];

function runDialog(program: DialogProgram, signal: AbortSignal): Promise<string[]> {
  const { command, args, env, separator, failsWhenClosed } = program;
  return new Promise((resolve, reject) => {
    const options = {
      env: { ...process.env, ...env },
      maxBuffer: 16 * 1024 * 1024,
      signal,
    };
    ownChild(
      execFile(command, args, options, (error, stdout, stderr) => {
        const isClosed = failsWhenClosed && error?.code === 1 && !/open display/i.test(stderr);
        if (error && !isClosed) reject(error);
        else resolve(isClosed ? [] : stdout.replace(/\n$/, '').split(separator).filter(Boolean));
      }),
    );
  });
}

/**
 * Shows a file dialog of the system and returns the chosen paths. The list is empty when the user closed it. Aborting
 * the signal closes the dialog, and the call throws.
 */
export async function showDialog(request: DialogRequest, signal: AbortSignal): Promise<string[]> {
  let failure: unknown = new NoDialogProgram();
  for (const program of dialogPrograms(request)) {
    try {
      return await runDialog(program, signal);
    } catch (error) {
      if (signal.aborted) throw error;
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') failure = error;
    }
  }
  throw failure;
}

export function showLastMessage(title: string, text: string): void {
  for (const { command, args, env } of messagePrograms(title, text)) {
    const { error } = spawnSync(command, args, { env: { ...process.env, ...env } });
    if (!error) return;
  }
}
