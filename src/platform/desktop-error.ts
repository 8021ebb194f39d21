const MESSAGES = {
  'no-display': 'There is no display to open a window on.',
  'no-browser': 'No Chromium, Chrome or Edge was found.',
  'browser-failed': 'The browser that shows the window did not start.',
  'no-place': "The application's data can't be written.",
};

/** Why no window can open, in one line. Callers use the code to choose a text for the user. */
export class DesktopError extends Error {
  readonly code: keyof typeof MESSAGES;

  constructor(code: keyof typeof MESSAGES, cause?: unknown) {
    // Only errors from the system are added, since they are short and name the file or address.
    const detail = cause instanceof Error && 'syscall' in cause ? ` (${cause.message})` : '';
    super(MESSAGES[code] + detail, { cause });
    this.name = 'DesktopError';
    this.code = code;
  }
}
