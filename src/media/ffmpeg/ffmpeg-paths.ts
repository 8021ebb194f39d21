/** Paths as texts of ffmpeg: in filter graphs and in the lists of files to join. */

/**
 * For use between single quotes in a filter graph. ffmpeg unquotes such a text twice, first the graph, then the
 * filter's options, and knows no escape between quotes: an apostrophe has to close them, stand escaped for both
 * readings, and open them again. Anything less ends the path there, and the rest of it is read as filters.
 */
export function escapeFilterPath(path: string): string {
  return path.replaceAll('\\', '/').replaceAll(':', '\\:').replaceAll("'", "'\\\\\\''");
}

/** Burns in a subtitle file. Without one it is the empty text, without a fonts folder the system's fonts are used. */
export function buildAssFilter(subtitlePath?: string | null, fontsDir?: string | null): string {
  if (!subtitlePath) return '';
  const fonts = fontsDir ? `:fontsdir='${escapeFilterPath(fontsDir)}'` : '';
  return `ass='${escapeFilterPath(subtitlePath)}'${fonts}`;
}

/** For a line `file '…'` of a concat list, which is unquoted once. */
export function escapeConcatPath(path: string): string {
  return path.replaceAll('\\', '/').replaceAll("'", "'\\''");
}
