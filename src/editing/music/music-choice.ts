// Chooses music that suits a clip.
import type { MusicTrack, Tempo } from '#media/music/types.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Bgm, type Clip, clipSpeed, DEFAULT_BGM_VOLUME } from '#shared/project/project-types.ts';
import { GENRE_WORDS, SUGGESTION_REASONS } from './ko-music.ts';

const SUGGESTIONS = 3;
/** In these languages one character is about one syllable. */
const COUNTED_BY_CHARACTER = ['ko', 'ja', 'zh'];
/** Pace of speech in characters or lines a second. Below `slow` it is slow, above `fast` it is fast. */
const PACES = { characters: { slow: 4.5, fast: 6.5 }, lines: { slow: 0.3, fast: 0.55 } };
/** Genres that suit any talk. */
const PLAIN_GENRES = ['lofi', 'hiphop', 'acoustic', 'vlog', 'pop'];

interface TimedLine {
  start: number;
  end: number;
  text: string;
}

export interface ClipMusicChoice {
  track: MusicTrack | null;
  /** A track that suits better but must be downloaded first. */
  better: MusicTrack | null;
}

const isOffered = ({ source, hidden }: MusicTrack) => source === 'bundled' && !hidden;
const isReady = ({ remote, cached }: MusicTrack) => !remote || cached === true;
/** Varies the starting track by clip, so that clips don't all begin with the same music. */
const rotationOf = (clipId: string) =>
  [...clipId].reduce((sum, sign) => (sum * 31 + sign.codePointAt(0)!) >>> 0, 0);

/** Changes only the track. The clip keeps its music's volume and other settings. */
export const musicCommand = (
  clip: Pick<Clip, 'id' | 'design'>,
  id: string,
  mix?: Partial<Bgm>,
): EditCommand => ({
  type: 'set-design',
  clipId: clip.id,
  design: { bgm: { volume: DEFAULT_BGM_VOLUME, fade: true, ducking: true, ...clip.design.bgm, ...mix, id } },
});

/** The spoken lines of a clip, each with the time in which it is heard. */
export const spokenLines = (clip: Clip): TimedLine[] =>
  clip.segments.flatMap(({ captions, speed = clipSpeed(clip) }) =>
    captions
      .filter(({ excluded }) => !excluded)
      .map(({ text, fromSeconds, toSeconds }) => ({
        text,
        start: fromSeconds / speed,
        end: toSeconds / speed,
      })),
  );

export const scriptOf = (clip: Clip) =>
  spokenLines(clip)
    .map(({ text }) => text)
    .join(' ')
    .trim();

export function speechPace(lines: readonly TimedLine[], language = 'ko'): Tempo | null {
  const kept = lines.filter(
    ({ start, end, text }) => Number.isFinite(end - start) && end > start && text.trim(),
  );
  const spoken = kept.reduce((sum, { start, end }) => sum + end - start, 0);
  if (spoken < 1) return null;
  const byCharacter = COUNTED_BY_CHARACTER.includes(language.slice(0, 2));
  const characters = kept.flatMap(({ text }) => [...text.replace(/[\s.,!?·…'"]/g, '')]);
  const rate = (byCharacter ? characters : kept).length / spoken;
  const { slow, fast } = byCharacter ? PACES.characters : PACES.lines;
  return rate < slow ? 'slow' : rate > fast ? 'fast' : 'medium';
}

export function recommendMusicTracks(
  tracks: readonly MusicTrack[],
  { clipId, pace, clipSeconds }: { clipId: string; pace: Tempo | null; clipSeconds: number },
): { track: MusicTrack; why: string }[] {
  const candidates = tracks.filter((track) => isOffered(track) && isReady(track));
  const total = candidates.length;
  return candidates
    .map((track, index) => {
      const suits = pace !== null && pace === track.tempo;
      const lasts = clipSeconds > 0 && (track.seconds ?? 0) >= clipSeconds;
      const reasons = [suits && SUGGESTION_REASONS[pace], lasts && SUGGESTION_REASONS.longEnough];
      return {
        track,
        why: reasons.filter(Boolean).join(' · '),
        score: (suits ? 2 : 0) + (lasts ? 1 : 0),
        spot: (index - (rotationOf(clipId) % total) + total) % total,
      };
    })
    .sort((a, b) => b.score - a.score || a.spot - b.spot)
    .slice(0, SUGGESTIONS)
    .map(({ track, why }) => ({ track, why }));
}

/**
 * Returns the tests for suitable tracks, the best first: the clip's subject, then unobtrusive music at the pace of its
 * speech.
 */
function preferencesOf(clip: Clip, language?: string): ((track: MusicTrack) => boolean)[] {
  const words = `${clip.title} ${clip.hook} ${scriptOf(clip)}`;
  const pace = speechPace(spokenLines(clip), language);
  const isPlain = ({ genre = '' }: MusicTrack) => PLAIN_GENRES.includes(genre);
  return [
    ...GENRE_WORDS.filter(([, cue]) => cue.test(words)).map(
      ([genre]) =>
        (track: MusicTrack) =>
          track.genre === genre,
    ),
    (track) => isPlain(track) && track.tempo === pace,
    isPlain,
  ];
}

/** Gives each clip a different track while suitable ones last. Each of a clip's `skips` moves it on by one track. */
export function assignClipMusic(
  clips: readonly Clip[],
  tracks: readonly MusicTrack[],
  options: { skips?: Record<string, number>; chosen?: Record<string, string>; language?: string } = {},
): Map<string, ClipMusicChoice> {
  const usable = tracks.filter(isOffered);
  const ready = usable.filter(isReady);
  const taken = new Set<string | undefined>();
  const free = (pool: MusicTrack[]) => pool.filter(({ id }) => !taken.has(id));

  function choose(clip: Clip): ClipMusicChoice {
    const skips = options.skips?.[clip.id] ?? 0;
    const rotation = rotationOf(clip.id) + (Number.isInteger(skips) && skips > 0 ? skips : 0);
    const pick = (pool: MusicTrack[]) => pool[rotation % pool.length] ?? null;
    const chosen = free(ready).find(({ id }) => id === options.chosen?.[clip.id]);
    if (chosen || ready.length === 0) return { track: chosen ?? null, better: null };

    const [best = () => true, ...later] = preferencesOf(clip, options.language).filter((suits) =>
      usable.some(suits),
    );
    const first = ready.filter(best);
    if (free(first).length > 0) return { track: pick(free(first)), better: null };
    const pools = [first, ...later.map((suits) => free(ready).filter(suits)), free(ready), ready];
    return {
      track: pick(pools.find((pool) => pool.length > 0)!),
      better: pick(free(usable).filter((track) => !isReady(track) && best(track))),
    };
  }

  return new Map(
    clips.map((clip) => {
      const choice = choose(clip);
      taken.add(choice.track?.id).add(choice.better?.id);
      return [clip.id, choice];
    }),
  );
}
