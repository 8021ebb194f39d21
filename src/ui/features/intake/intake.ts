// Imports a video into a new project from a file, a link or a sample. Only one import runs at a time.
import type { Quality } from '#projects/downloads/formats.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import { CLEARED, createIntakeWork, type IntakeOptions } from './intake-work.ts';
import { createFileActions, needsConversion } from './take-file.ts';
import { createLinkActions } from './take-link.ts';
import { trySample } from './take-sample.ts';

export type Intake = ReturnType<typeof createIntake>;

export function createIntake(options: IntakeOptions) {
  const { bridge, onProject } = options;
  const work = createIntakeWork(options);
  const { store } = work;

  return {
    get: store.get,
    subscribe: store.subscribe,
    ...createFileActions(work, options),
    ...createLinkActions(work, options),
    trySample: (id: string) => trySample(work, onProject, id),

    /** When the core can't download, links aren't even checked. */
    async readLinks(): Promise<void> {
      const answer = await bridge()
        .shorts.peekYouTube({ url: '' })
        .catch(() => null);
      store.set({ takesLinks: answer?.ok === false && answer.reason === 'invalid-url' });
    },

    setLink(link: string): void {
      work.dropCheck();
      store.set({ link, ...CLEARED });
    },
    setSection: (section: TranscribeSection | null) => store.set({ section }),
    setQuality: (quality: Quality) => store.set({ quality }),
    hushOthers: () => store.set({ others: 0 }),
    closeCard: () => store.set({ card: null, file: null, section: null }),

    async stop(): Promise<void> {
      work.stop();
      const { conversion, coming } = store.get();
      if (conversion || needsConversion(coming ?? ''))
        void bridge()
          .church?.intakeCancel()
          .catch(() => null);
      await bridge()
        .shorts.stopDownload()
        .catch(() => null);
    },
  };
}
