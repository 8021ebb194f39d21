// The song being made. The store outlives its screen, because a song takes minutes and is lost unless saved.
import type { KeptSong, MadeSong } from '#church/songs/requests.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { type Earlier, takeBack, withReplaced } from '#shared/earlier.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { onUserChange, userKey } from '#ui/account/auth-store.ts';
import { signedCall } from '#ui/account/signed-call.ts';
import { answered, church } from '#ui/features/church-thumbs/core-calls.ts';
import { noteChanged } from '#ui/features/library/library-store.ts';
import { askForOthers, noteSaved } from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { repeatLater } from '#ui/kit/state/repeat-later.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { FORM, LYRICS, songFailureText } from './ko-songs.ts';
import { hasWords, lyricsOf, type Sheet, type SongForm, sheetOf } from './song-draft.ts';

export type SongStep = 'lyrics' | 'make' | 'keep';

export interface HeardSong extends Omit<MadeSong, 'versions'> {
  versions: { index: number; url: string; kept?: KeptSong }[];
}

/** Lyrics whose answer was lost. They are fetched in the background. */
interface LostLyrics {
  user: string;
  song: SongForm;
}

const STORAGE_KEY = 'church-song';
const stored = asRecord(readKept(STORAGE_KEY)) ?? {};
const textsOf = (value: unknown) =>
  Object.fromEntries(Object.entries(asRecord(value) ?? {}).filter(([, text]) => typeof text === 'string'));
const storedSheet = (value: unknown): Sheet => ({ verse1: '', chorus: '', verse2: '', ...textsOf(value) });

export const songs = createStore({
  /** Only the fields that the user has changed. The church's name comes from the profile otherwise. */
  typed: textsOf(stored.typed) as Partial<SongForm>,
  sheet: storedSheet(stored.sheet),
  /** Contains the shown lyrics, too, since the user may empty the fields. */
  earlierSheets: listOf(stored.earlierSheets).map(storedSheet) as Earlier<Sheet>,
  lostLyrics: listOf(stored.lostLyrics) as readonly LostLyrics[],
  /** What is told of lyrics that have come late. */
  note: null as string | null,
  isAccompaniment: stored.isAccompaniment === true,
  /** The songs that can be heard, the latest first. */
  heard: [] as readonly HeardSong[],
  /** A song that was ordered before the application was closed is still being made. */
  isComing: false,
  running: null as 'lyrics' | 'make' | null,
  /** A song can also be put away while another is made, which will take its place. */
  isKeeping: false,
  failure: null as { step: SongStep; text: string } | null,
});

songs.subscribe(() => {
  const { typed, sheet, earlierSheets, lostLyrics, isAccompaniment } = songs.get();
  writeKept(STORAGE_KEY, { typed, sheet, earlierSheets, lostLyrics, isAccompaniment });
});

/** `work` returns the reason when it fails. With "late", the result comes by itself, which the screen says. */
async function run(step: SongStep, work: () => Promise<string | undefined>): Promise<void> {
  const busy = (isOn: boolean) =>
    step === 'keep' ? { isKeeping: isOn } : ({ running: isOn ? step : null } as const);
  songs.set({ ...busy(true), failure: null, note: null });
  const reason = await work().catch(() => 'failed');
  songs.set({
    ...busy(false),
    ...(reason && reason !== 'late' && { failure: { step, text: songFailureText(reason) } }),
  });
}

/** The list of songs is asked for and changed by one at a time, so that an earlier answer never replaces a later one. */
const inTurn = createSerialQueue();
const shownAs = ({ takeId }: Pick<HeardSong, 'takeId'>) =>
  songs.get().heard.find((song) => song.takeId === takeId);

function show(heard: readonly HeardSong[]): void {
  for (const { takeId, versions } of songs.get().heard)
    if (!heard.some((song) => song.takeId === takeId))
      for (const { url } of versions) URL.revokeObjectURL(url);
  songs.set({ heard });
}

async function heardOf(made: MadeSong): Promise<HeardSong> {
  const { takeId, missed, isUnstored, versions } = made;
  const playable = versions.map(async ({ index, mime, audioBase64, kept }) => {
    // A song that is already shown may be playing.
    const shown = shownAs(made)?.versions.find((each) => each.index === index);
    if (shown) return { ...shown, kept };
    const sound = await fetch(`data:${mime};base64,${audioBase64}`);
    return { index, url: URL.createObjectURL(await sound.blob()), kept };
  });
  return { takeId, missed, isUnstored, versions: await Promise.all(playable) };
}

const sheetNow = () => (hasWords(songs.get().sheet) ? songs.get().sheet : null);

export const changeSheet = (change: Partial<Sheet>) =>
  songs.set({ sheet: { ...songs.get().sheet, ...change } });

/** The lyrics that can be taken back instead of those in the fields. */
export const earlierOf = ({ sheet, earlierSheets } = songs.get()) =>
  earlierSheets.filter((each) => !same(each, sheet));

function showSheet(sheet: Sheet, earlier = withReplaced(earlierOf(), sheetNow())): void {
  const others = earlier.filter((each) => !same(each, sheet));
  songs.set({ sheet, earlierSheets: [...others, sheet], note: null });
}

export function takeSheetBack(): void {
  const { latest, earlier } = takeBack(earlierOf(), sheetNow());
  if (latest) showSheet(latest, earlier);
}

/** While the user works with others, new lyrics lie behind them until he asks for them. */
function layIn(arrived: Sheet, takesPlace: boolean): void {
  if (takesPlace) showSheet(arrived);
  else songs.set({ earlierSheets: [...songs.get().earlierSheets, arrived], note: FORM.came });
}

const isFor = (one: LostLyrics) => (other: LostLyrics) =>
  one.user === other.user && same(one.song, other.song);
const withoutLost = (lost: LostLyrics) => songs.get().lostLyrics.filter((each) => !isFor(lost)(each));

/** Returns whether the server may hold these lyrics no more, or another user is signed in. */
async function fetchLyrics(lost: LostLyrics): Promise<boolean> {
  const isLost = () => songs.get().lostLyrics.some(isFor(lost));
  if (!isLost() || lost.user !== userKey()) return true;
  if (songs.get().running === 'lyrics') return false;
  const answer = await answered(church().songLyrics({ song: lost.song, onlyOpen: true }));
  if (!answer.ok && answer.reason !== 'gone') return false;
  if (!isLost()) return true;
  songs.set({ lostLyrics: withoutLost(lost) });
  if (!answer.ok) songs.set({ failure: songs.get().failure ?? { step: 'lyrics', text: FORM.lost } });
  if (!answer.ok) return true;
  layIn(sheetOf(answer.lyrics), sheetNow() === null);
  noteSaved(answer);
  return true;
}

function fetchLostLyrics(): void {
  for (const lost of songs.get().lostLyrics) void repeatLater(JSON.stringify(lost), () => fetchLyrics(lost));
}

export const writeLyrics = (song: SongForm) =>
  run('lyrics', async () => {
    let asked: LostLyrics = { user: userKey(), song };
    const { sheet } = songs.get();
    const answer = await signedCall(() => {
      asked = { user: userKey(), song };
      // They count as lost until they are here. After a power cut, the next start then fetches them, whatever the user changes.
      songs.set({ lostLyrics: [...withoutLost(asked), asked] });
      return askForOthers(() => church().songLyrics({ song }));
    });
    if (answer.ok) {
      layIn(sheetOf(answer.lyrics), same(sheet, songs.get().sheet));
      songs.set({ lostLyrics: withoutLost(asked) });
      noteSaved(answer);
    } else fetchLostLyrics();
    return answer.ok ? undefined : (answer.reason ?? 'failed');
  });

export const makeSong = (form: SongForm) =>
  run('make', async () => {
    const { sheet, isAccompaniment } = songs.get();
    const option = isAccompaniment ? 'song-mr' : (`song-${form.length}` as const);
    const heard = songs.get().heard.map(({ takeId }) => takeId);
    const song = { ...form, lyrics: lyricsOf(sheet) };
    const answer = await signedCall(() => church().songMake({ option, song, heard }));
    if (!answer.ok && answer.reason === 'late') songs.set({ isComing: true });
    if (!answer.ok) return answer.reason ?? 'failed';
    await findHeard();
    await noteChanged(['music']);
  });

const findHeard = () =>
  inTurn(async () => {
    const answer = await answered(church().songHeard());
    if (!answer.ok) return;
    const found = await Promise.all(answer.songs.map(heardOf));
    const { running, isComing } = songs.get();
    const late = running === 'make' ? [] : found.filter((song) => !shownAs(song));
    // The song that the last press couldn't get may have come.
    if (late.length > 0) songs.set({ failure: null });
    else if (isComing && !answer.isComing && running !== 'make')
      songs.set({ failure: { step: 'make', text: LYRICS.lost } });
    show(found);
    songs.set({ isComing: answer.isComing });
  });

let isFollowing = false;

/** Shows the user's songs again after the page was reloaded or the application closed, and to nobody else. */
export function followHeard(): void {
  if (isFollowing) void findHeard();
  else {
    church().onSongArrived(findHeard);
    onUserChange(() => {
      show([]);
      songs.set({ isComing: false });
      void findHeard();
      fetchLostLyrics();
    });
  }
  isFollowing = true;
}

export const keepVersion = (heard: HeardSong, index: number) =>
  run('keep', async () => {
    const answer = await church().songKeep({ takeId: heard.takeId, index });
    // Copying the file can fail, for example on a full disk.
    if (!answer.ok) return answer.reason === 'failed' ? 'add-failed' : answer.reason;
    const { asset } = answer;
    const withKept = (song: HeardSong): HeardSong => ({
      ...song,
      versions: song.versions.map((each) => (each.index === index ? { ...each, kept: asset } : each)),
    });
    songs.set({
      heard: songs.get().heard.map((song) => (song.takeId === heard.takeId ? withKept(song) : song)),
    });
    await noteChanged(['music']);
  });

export const dropSong = ({ takeId }: HeardSong) =>
  inTurn(() => {
    show(songs.get().heard.filter((song) => song.takeId !== takeId));
    return answered(church().songDrop({ takeId }));
  });
