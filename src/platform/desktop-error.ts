const MESSAGES = {
  'no-display': 'There is no display to open a window on.',
  'no-browser': 'No Chromium, Chrome or Edge was found.',
  'browser-failed': 'The browser that shows the window did not start.',
};

/** Why no window can open. The code is for the caller, who says it in the user's words. */
export class DesktopError extends Error {
  readonly code: keyof typeof MESSAGES;

  constructor(code: keyof typeof MESSAGES, cause?: unknown) {
    super(MESSAGES[code], { cause });
    this.name = 'DesktopError';
    this.code = code;
  }
}
