import type { LibraryPlugs } from '../library-service.ts';

/** Connections for a library without other concerns: it accepts no music, and no file was made by an AI. */
export const NO_NEIGHBOURS: LibraryPlugs = {
  decodeWoff2: async () => null,
  copyBgmFiles: async () => ({ added: [], failed: [] }),
  markAiCopy: async () => null,
  markVoiceCopy: async () => null,
};
