/**
 * Gives TypeScript callers the type of `copyFonts`, whose promise they must await.
 */
export function copyFonts(folder: string): Promise<void>;
