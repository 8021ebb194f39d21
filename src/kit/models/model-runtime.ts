/**
 * Whether models can run on this computer. The runtime doesn't support Intel Macs, so check this before downloading a
 * model.
 */
export const hasModelRuntime = () => !(process.platform === 'darwin' && process.arch === 'x64');
