// Limits for worship videos, checked by both page and core. The limits for lyrics are the server's.

/** One main video and three cameras. */
export const WORSHIP_MAX_FILES = 4;
export const WORSHIP_MAX_SECONDS = 1200;

export const MAX_LINES = 200;
export const MAX_LINE_CHARS = 80;
export const MAX_HINT_CHARS = 50;
