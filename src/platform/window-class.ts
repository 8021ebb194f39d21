/** The host name of the window's first address. The title bar shows it until the page has a title. */
export const openingHost = (appName: string) =>
  `${appName.toLowerCase().replaceAll(/[^a-z\d]+/g, '-')}.localhost`;

/**
 * The name by which a dock recognises the window. On Wayland the browser always derives it from the address. On X11 it
 * is set to the same name, since a desktop entry can contain only one.
 */
export const windowClassOf = (appName: string) => `chrome-${openingHost(appName)}__-Default`;
