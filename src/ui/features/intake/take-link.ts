// Downloads a linked video, after showing what it is.
import { dictionaryPrompt, readDictionary } from '#editing/script/dictionary-prompt.ts';
import type { PeekAnswer } from '#projects/download-requests.ts';
import { driveFileId } from '#projects/drive-link.ts';
import { cleanSection } from '#projects/sources/source-section.ts';
import { isYouTubeVideoLink } from '#projects/youtube-link.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import { newId } from '#shared/project/project-types.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import { capture } from '#ui/kit/state/capture.ts';
import {
  CLEARED,
  type IntakeBridge,
  type IntakeOptions,
  type IntakeWork,
  type PeekCard,
} from './intake-work.ts';
import { isPageLink, type LinkFrom, wholeLink } from './source-links.ts';
import { wholeInstead } from './whole-instead.ts';

/** Downloads with these errors can't succeed, so they aren't started. Other errors are left to the download. */
const HOPELESS: readonly FailCode[] = ['live', 'private', 'members', 'age', 'region'];

export function createLinkActions(work: IntakeWork, options: IntakeOptions) {
  const { store, during, finish } = work;
  const { bridge, language, handOver } = options;
  /** The chosen part of a failed download, offered again for the same link. */
  let remembered: { url: string; section: TranscribeSection } | null = null;

  const showFailure = (from: LinkFrom, code: FailCode) => {
    store.set({ failure: { from, code } });
    capture('error_shown', { where: from, code });
  };

  const download = (
    from: LinkFrom,
    url: string,
    fetchFile: (
      own: IntakeBridge,
      projectId: string,
    ) => ReturnType<IntakeBridge['shorts']['downloadDriveVideo']>,
    section: TranscribeSection | null = null,
  ) =>
    during('download', async (own) => {
      store.set({ card: null, section: null });
      const projectId = newId();
      const answer = await fetchFile(own, projectId).catch(() => null);
      const isCancelled = work.isStopped() || (answer && 'reason' in answer && answer.reason === 'cancelled');
      const failed = !answer || !('file' in answer);
      remembered = failed && !isCancelled && section ? { url, section } : null;
      if (!failed) {
        const { file } = answer;
        store.set({ link: '' });
        const inFile = !file.section && cleanSection(section, file.mediaInfo?.durationSeconds);
        // The church edition downloads the whole service but transcribes only the sermon.
        await finish(
          own,
          own.church && inFile ? { ...file, section: inFile, sectionInFile: true } : file,
          from,
          projectId,
        );
        if (inFile && !own.church) wholeInstead.set({ projectId });
      } else if (isCancelled) store.set({ stopped: true });
      else showFailure(from, answer?.code ?? 'failed');
    });

  /** `suspected` is why checking the link failed. A download's own error says less about a missing connection. */
  const startYouTubeDownload = (
    url: string,
    section: TranscribeSection | null = null,
    suspected?: FailCode,
  ) => {
    const { card, quality } = store.get();
    const title = card?.url === url ? card.title.trim() : '';
    const fetchFile = async ({ shorts, church }: IntakeBridge, projectId: string) => {
      const entries = readDictionary(await shorts.dictionary.list().catch(() => null));
      // The core can stop only what has already begun.
      if (work.isStopped()) return { ok: false as const, reason: 'cancelled' };
      const answer = await shorts.downloadYouTubeVideo({
        url,
        prompt: dictionaryPrompt(entries),
        language: language?.(),
        ...(title && { title }),
        ...(church
          ? { quality, church: { projectId, transcribeSection: section ?? undefined, entries } }
          : section && { section }),
      });
      const isUntold = suspected && 'code' in answer && answer.code === 'failed';
      return isUntold ? { ...answer, code: suspected } : answer;
    };
    return download('youtube', url, fetchFile, section);
  };

  /** Selects the sermon as the card's section, unless the user has chosen another one meanwhile. */
  const findSermon = async (church: NonNullable<IntakeBridge['church']>, shown: PeekCard) => {
    const { url, durationSeconds: known } = shown;
    const looking: PeekCard = { ...shown, sermon: 'looking' };
    store.set({ card: looking });
    const answer = await church.sermonRange({ url, durationSeconds: known }).catch(() => null);
    const { card, section } = store.get();
    if (card !== looking) return;
    if (!answer?.ok) return store.set({ card: shown });
    store.set({
      card: { ...shown, durationSeconds: answer.durationSeconds, sermon: answer },
      section: section ?? answer.section,
    });
  };

  const showCard = (url: string, peek: Extract<PeekAnswer, { ok: true }>) => {
    const { title, channel } = peek;
    const { durationSeconds = null, thumbnail = null } = peek.cached ? {} : peek;
    const known = remembered?.url === url ? remembered.section : null;
    if (!known) remembered = null;
    const card = { url, title, channel, durationSeconds, thumbnail };
    store.set({ card, section: known && known.to <= (durationSeconds ?? 0) ? known : null });
    const { church } = bridge();
    if (church) void findSermon(church, card);
  };

  async function submitLink(text = store.get().link): Promise<void> {
    // A second press for the same link. A changed link has ended its check.
    if (store.get().busy === 'link') return;
    const url = wholeLink(text);
    store.set(CLEARED);
    if (driveFileId(url)) return download('drive', url, ({ shorts }) => shorts.downloadDriveVideo({ url }));
    if (handOver && isPageLink(url)) {
      store.set({ link: '' });
      return handOver({ link: url });
    }
    if (!isYouTubeVideoLink(url)) return;
    let goesOn = false;
    let suspected: FailCode | undefined;
    await during('link', async ({ shorts, church }, isLatest) => {
      const peek = await shorts.peekYouTube({ url }).catch(() => null);
      if (!isLatest()) return;
      // A church service that was already downloaded still needs its sermon found.
      if (peek?.ok && (!peek.cached || church) && peek.title) showCard(url, peek);
      else if (peek && !peek.ok && peek.code && HOPELESS.includes(peek.code))
        showFailure('youtube', peek.code);
      else {
        goesOn = true;
        suspected = peek?.ok === false ? peek.code : undefined;
      }
    });
    if (goesOn) await startYouTubeDownload(url, null, suspected);
  }

  return { startYouTubeDownload, submitLink };
}
