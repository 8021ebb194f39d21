/**
 * The arguments that may be switches. The system hands a link over behind "--", and on Windows a quote in the link can
 * make more arguments of it: they come from a stranger.
 */
export function switchesOf(argv: readonly string[]): readonly string[] {
  const end = argv.indexOf('--');
  return end < 0 ? argv : argv.slice(0, end);
}

export const linkOf = (argv: readonly string[]) =>
  argv.find((argument) => /^[a-z][a-z0-9+.-]+:\/\//i.test(argument));
