// Imports a file that the user chooses or drops.
import { INTAKE_TEXT, intakeKind } from '#church/sermon/intake/intake-kinds.ts';
import type { IntakeFile } from '#editing/proposals/new-project.ts';
import { cleanSection } from '#projects/sources/source-section.ts';
import { extensionOf, UNSUPPORTED_VIDEO, VIDEO_EXTENSIONS } from '#shared/limits.ts';
import { rejectionText } from '#ui/kit/words/ko-reasons.ts';
import { CLEARED, type IntakeBridge, type IntakeOptions, type IntakeWork } from './intake-work.ts';
import { CONVERSION, INTAKE, LINK_HINTS } from './ko-intake.ts';
import { isOtherSource } from './other-source.ts';

/** Seconds from which on transcription takes long, so that the user is asked to choose a part. */
const LONG_SECONDS = 20 * 60;

const withoutStop = (sentence: string) => sentence.replace(/\.$/, '');

function sentenceOf(error: unknown): string {
  const text = error instanceof Error ? error.message : '';
  if (text === 'intake-busy') return CONVERSION.busy;
  return withoutStop(rejectionText(error, LINK_HINTS['file-open']));
}

export const needsConversion = (name: string) => ['audio', 'broadcast'].includes(intakeKind(name));

const isTaken = (name: string, takesRecordings: boolean) =>
  VIDEO_EXTENSIONS.includes(extensionOf(name)) || (takesRecordings && needsConversion(name));

/**
 * Returns the first video, else the first recording, else the first file, for which the core then reports the problem.
 */
export function videoAmong(files: readonly File[]): File | undefined {
  const video = files.find(({ name }) => VIDEO_EXTENSIONS.includes(extensionOf(name)));
  return video ?? files.find(({ name }) => needsConversion(name)) ?? files[0];
}

export function createFileActions(work: IntakeWork, options: IntakeOptions) {
  const { store, isFree, during, finish } = work;
  const { bridge, gate = (action) => action(), handOver } = options;

  const openFile = (open: (own: IntakeBridge) => Promise<IntakeFile | null>) =>
    during('file', async (own) => {
      // Removes the card of another video, which would hide this one and its errors.
      store.set({ file: null, card: null, section: null });
      try {
        const file = await open(own);
        const isLong = (file?.mediaInfo?.durationSeconds ?? 0) >= LONG_SECONDS;
        if (isLong) store.set({ file });
        else if (file) await finish(own, file);
      } catch (error) {
        store.set(work.isStopped() ? { stopped: true } : { fileFault: sentenceOf(error) });
      }
    });

  async function takeFile(): Promise<void> {
    const { file, section: asked } = store.get();
    const section = cleanSection(asked, file?.mediaInfo?.durationSeconds);
    if (!file) return;
    await during('file', async (own) => {
      await finish(own, section ? { ...file, section, sectionInFile: true } : file);
      store.set({ file: null, section: null });
    });
  }

  function pickFile(): void {
    const open = async ({ shorts }: IntakeBridge) => {
      const answer = await shorts.selectVideo();
      return answer.canceled ? null : answer.file;
    };
    gate(() => void openFile(open));
  }

  async function dropFile(files: readonly File[]): Promise<void> {
    const file = videoAmong(files);
    if (!isFree()) return;
    const showFault = (fileFault: string) => store.set({ ...CLEARED, card: null, file: null, fileFault });
    if (!file) return showFault(INTAKE.unreceived);
    const others = files.length - 1;
    const isVideo = !extensionOf(file.name) || isTaken(file.name, Boolean(bridge().church));
    if (!isVideo) {
      const known = files.filter(isOtherSource);
      if (handOver && known.length > 0) return handOver({ files: known });
      return showFault(bridge().church ? INTAKE_TEXT.unsupported : withoutStop(UNSUPPORTED_VIDEO));
    }
    const path = await bridge().shorts.getPathForFile(file);
    if (!path) return showFault(INTAKE.unreceived);
    const open = ({ shorts }: IntakeBridge) => {
      store.set({ coming: file.name, others });
      return shorts.inspectVideo({ videoPath: path });
    };
    gate(() => void openFile(open));
  }

  return { takeFile, pickFile, dropFile };
}
