const MESSAGES = {
  'no-display': 'There is no display to open a window on.',
  'no-browser': 'No Chromium, Chrome or Edge was found.',
  'browser-failed': 'The browser that shows the window did not start.',
  'no-place': "The application's data can't be written.",
};

/** Why no window can open, in one line. The code is for the caller, who says it in the user's words. */
export class DesktopError extends Error {
  readonly code: keyof typeof MESSAGES;

  constructor(code: keyof typeof MESSAGES, cause?: unknown) {
    // Only what the system itself says is short, and names the place.
    const detail = cause instanceof Error && 'syscall' in cause ? ` (${cause.message})` : '';
    super(MESSAGES[code] + detail, { cause });
    this.name = 'DesktopError';
    this.code = code;
  }
}
