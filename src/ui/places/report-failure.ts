export function reportFailure(what: string, error: unknown): void {
  console.error(what, error);
  const stack = error instanceof Error ? error.stack : undefined;
  globalThis.qxDesktop?.shorts.diag.report({ message: `${what}: ${String(error)}`, stack }).catch(() => {});
}
