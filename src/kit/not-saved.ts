/**
 * Handles a failed write that may cost the user work or money, while the program can go on. A line in the log tells
 * later why something is missing. It never contains paths.
 */
export const notSaved =
  (what: string) =>
  (error: unknown): void => {
    const { code, name } = error as NodeJS.ErrnoException;
    process.emitWarning(`${what}: ${code ?? name}`, 'NotSaved');
  };
