import type { LibraryPlugs } from '../library-service.ts';

/** A library that stands alone: it takes no music, and nothing in it was made by an AI. */
export const NO_NEIGHBOURS: LibraryPlugs = {
  decodeWoff2: async () => null,
  copyBgmFiles: async () => ({ added: [], failed: [] }),
  markAiCopy: async () => null,
  markVoiceCopy: async () => null,
};
