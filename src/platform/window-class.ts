/** The address that a window opens at. Until its page has a title, the title bar shows this. */
export const openingHost = (appName: string) =>
  `${appName.toLowerCase().replaceAll(/[^a-z\d]+/g, '-')}.localhost`;

/**
 * What a dock knows the window by. On Wayland the browser makes it of the address, whatever it is told; on X11 the same
 * is asked for, since a desktop entry has room for one.
 */
export const windowClassOf = (appName: string) => `chrome-${openingHost(appName)}__-Default`;
