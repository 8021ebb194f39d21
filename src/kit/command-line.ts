/**
 * The command line's arguments that may be switches. The system puts the address of an opened link behind "--". On
 * Windows a quote in that address can add arguments, which are untrusted, so everything behind "--" is ignored.
 */
export function switchesOf(argv: readonly string[]): readonly string[] {
  const end = argv.indexOf('--');
  return end < 0 ? argv : argv.slice(0, end);
}

export const linkOf = (argv: readonly string[]) =>
  argv.find((argument) => /^[a-z][a-z0-9+.-]+:\/\//i.test(argument));
