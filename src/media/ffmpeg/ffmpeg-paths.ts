/** Escapes paths for ffmpeg's filter graphs and for its lists of files to join. */

/**
 * Escapes a path for use between single quotes in a filter graph. ffmpeg unquotes it twice, once for the graph and once
 * for the filter's options, and knows no escapes inside quotes. So an apostrophe must close the quotes, appear escaped
 * for both passes, and open them again. Otherwise the path would end there and the rest would be read as filters.
 */
export function escapeFilterPath(path: string): string {
  return path.replaceAll('\\', '/').replaceAll(':', '\\:').replaceAll("'", "'\\\\\\''");
}

/**
 * Returns the filter that draws a subtitle file into the picture. Returns an empty string without a file. Without a
 * fonts folder, the system's fonts are used.
 */
export function buildAssFilter(subtitlePath?: string | null, fontsDir?: string | null): string {
  if (!subtitlePath) return '';
  const fonts = fontsDir ? `:fontsdir='${escapeFilterPath(fontsDir)}'` : '';
  return `ass='${escapeFilterPath(subtitlePath)}'${fonts}`;
}

/** Escapes a path for a line `file '…'` of a concat list, which ffmpeg unquotes once. */
export function escapeConcatPath(path: string): string {
  return path.replaceAll('\\', '/').replaceAll("'", "'\\''");
}
