// Finds the sermon in the video behind a link before anything is downloaded.
import type { VideoInfo } from '#projects/downloads/yt-dlp.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import type { ChurchStep } from '../hub/church-ipc.ts';
import { AUTOMATIC_KOREAN, type CaptionServices, fetchLinkCaptions } from './link-captions.ts';
import type { SermonRangeAnswer } from './requests.ts';
import { detectSermonFromCaptions, findSermonChapter, type SermonRange } from './sermon-range.ts';
import { overAnalysisCap, sermonEndUncertain, sermonSection } from './sermon-section.ts';

/** Returns 0 for an unknown length. */
const secondsOf = (value: unknown) => Math.max(0, finiteNumber(value) ?? 0);

function answerOf(range: SermonRange | null, duration: number): OkAnswer<SermonRangeAnswer> {
  const section = range && sermonSection(range, duration);
  return {
    ok: true,
    found: range !== null,
    range,
    section,
    checkEnd: range !== null && sermonEndUncertain(range),
    overCap: overAnalysisCap(section, duration),
    durationSeconds: duration || null,
  };
}

export function createSermonRangeFinder(
  deps: CaptionServices & Pick<ChurchDeps, 'normalizeUrl' | 'peekMetadata' | 'readMetadata'>,
) {
  async function fromCaptions(url: string, info: VideoInfo, duration: number) {
    const hasKorean = Object.keys(asRecord(info.automatic_captions) ?? {}).some((key) =>
      key.startsWith('ko'),
    );
    if (!hasKorean) return null;
    return detectSermonFromCaptions(await fetchLinkCaptions(deps, url, AUTOMATIC_KOREAN), duration);
  }

  return {
    /** When the video's information can't be read, no sermon is found and the whole video is used. */
    async find(payload: unknown): Promise<OkAnswer<SermonRangeAnswer>> {
      const asked = asRecord(payload);
      if (!asked) return failed('invalid');
      const known = secondsOf(asked.durationSeconds);
      if ((asked.url ?? '') === '') return answerOf(null, known);
      const url = deps.normalizeUrl(asked.url);
      if (!url) return failed('invalid');
      const info = deps.peekMetadata(url) ?? (await deps.readMetadata(url).catch(() => null));
      if (!info) return answerOf(null, known);
      const duration = secondsOf(info.duration) || known;
      const range = findSermonChapter(info.chapters, duration) ?? (await fromCaptions(url, info, duration));
      return answerOf(range, duration);
    },
  };
}

export const registerSermonRange: ChurchStep = ({ deps }) => {
  const finder = createSermonRangeFinder(deps);
  deps.registerHandle('church:sermon-range', (_event, payload) => finder.find(payload));
};
