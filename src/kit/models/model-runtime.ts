/** The runtime has no binary for Intel Macs. Ask before a model is downloaded. */
export const hasModelRuntime = () => !(process.platform === 'darwin' && process.arch === 'x64');
