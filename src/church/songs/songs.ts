// Makes songs of praise with AI. Both versions can be heard until the user makes another song. The music library has them
// then.
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { copyFile, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import { isOneOf } from '#ai/create/field-rules.ts';
import { pickCreate } from '#ai/create/pick-create.ts';
import { reasonOrLate } from '#ai/create/pick-job.ts';
import { SONG_MAX } from '#ai/create/pick-song.ts';
import { NEVER_RECEIVED } from '#ai/create/result-files.ts';
import { isUnsure, obstacleFor } from '#ai/create/until-settled.ts';
import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { type Patience, untilFinal } from '#kit/patience.ts';
import { rm } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { createArriving } from '#server/orders/arriving.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { asRecord, listOf, textOf } from '#shared/record.ts';
import { safe } from '../hub/channel-handlers.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import type { ChurchStep } from '../hub/church-ipc.ts';
import { type KeptSong, type MadeSong, SONG_MAKE_OPTIONS, type SongMakeOption } from './requests.ts';
import { createTakeStore, type SongTake } from './take-store.ts';

/** A song takes some minutes. After an hour without one, the next press asks for the same song. */
const AN_HOUR: Patience = { firstMs: 5000, longestMs: 15_000, attempts: 240 };
const KIND_TITLES: Readonly<Record<string, string>> = {
  word: '말씀 찬양',
  worship: '예배 찬양',
  kids: '어린이 찬양',
  free: '찬양',
};

interface SongWish {
  option: SongMakeOption;
  song: unknown;
  /** The songs that the page shows at the press. The new one takes their place. */
  heard?: readonly unknown[];
  /** When it was ordered, if nobody waits for it any more. */
  lostAt?: number;
}

interface SongServices extends Pick<ChurchDeps, 'reveal' | 'account'> {
  parts: ChurchDeps['aiParts'];
  /** Folder of the songs. */
  dir: string;
  /** Called when there is another song to hear, one that was coming won't come, or one has found room on the disk. */
  onArrived?(): void;
  quitting?: AbortSignal;
  patience?: Patience;
}

function titleOf({ church, kind, option }: SongTake): string {
  const name = sanitizeFileName(church, { max: SONG_MAX.name, instead: '', fallback: '우리 교회' });
  const title = kind === 'theme' ? `${name} 주제가` : (KIND_TITLES[kind] ?? '찬양');
  return option === 'song-mr' ? `${title} 반주` : title;
}

export function createSongHandlers({
  parts,
  dir,
  account,
  reveal,
  onArrived = () => {},
  quitting = new AbortController().signal,
  patience,
}: SongServices) {
  const store = createTakeStore({
    dir,
    quitting,
    patience: patience ?? AN_HOUR,
    onStored({ jobId }) {
      if (jobId) void parts()?.ledger.noteFetched(jobId);
      onArrived();
    },
  });
  const takes = new Map<unknown, SongTake>();
  /** The jobs whose songs the user has put away or replaced. They don't come back by themselves. */
  const released = new Set<string | undefined>();
  /** Only these files may be shown in their folder. */
  const keptPaths = new Set<unknown>();
  const reading = store.readAll().then((stored) => {
    for (const take of stored) {
      takes.set(take.takeId, take);
      for (const { path } of Object.values(take.kept)) keptPaths.add(path);
    }
  });
  /** Without this queue, a new song could delete the earlier one while that is being put away. */
  const inTurn = createSerialQueue();
  /** The latest song comes last. */
  const takesOf = (user: string | null) =>
    [...takes.values()].filter((take) => take.account === user).sort((one, other) => one.at - other.at);

  const discard = (files: readonly string[]) =>
    Promise.all(files.map((file) => parts()?.client.discard(file)));

  /** `madeAs` is the job of the song that takes its place. After the page was reloaded, that may be the same one. */
  async function dropTake(take: SongTake, madeAs?: string): Promise<void> {
    await inTurn(() => {
      takes.delete(take.takeId);
      return store.remove(take);
    });
    if (take.jobId !== madeAs) await release(take);
  }

  async function madeSongOf(take: SongTake) {
    const { takeId, files, seconds, missed, kept } = take;
    const versions = files.map(async (file, index) => ({
      index,
      mime: 'audio/mpeg' as const,
      audioBase64: await readFile(file, 'base64'),
      seconds: seconds[index],
      // A song that was deleted from the library can be put away again.
      kept: kept[index] && existsSync(kept[index].path) ? kept[index] : undefined,
    }));
    const isUnstored = store.isStored(take) ? undefined : (true as const);
    return { ok: true as const, takeId, versions: await Promise.all(versions), missed, isUnstored };
  }

  /**
   * Only now may the server delete the song. Until then, the same request gets it again, for example after the
   * application was closed.
   */
  const release = async (take: SongTake) => {
    released.add(take.jobId);
    await parts()?.client.ack(take.jobId);
  };

  const obstacle = (user: string | null) => obstacleFor(user ?? undefined, account());

  /**
   * The same request answers with the progress until the song is finished. Only once the server has taken it, an outage
   * is waited for. Another user would order another song.
   */
  function ask(client: AiCreateClient, { option, song, lostAt }: SongWish, user: string | null) {
    let isTaken = lostAt !== undefined;
    return untilFinal(
      async () => {
        const why = obstacle(user);
        if (why) return failed(why);
        const job = await client.create({ kind: 'music', option, song }, { onlyOpen: isTaken });
        isTaken ||= job.ok;
        return job;
      },
      (job) =>
        job.ok
          ? job.status === 'done'
          : !isTaken || ['auth', 'account'].includes(job.reason) || !isUnsure(job),
      quitting,
      patience ?? AN_HOUR,
    );
  }

  async function make(client: AiCreateClient, wish: SongWish): Promise<OkAnswer<MadeSong>> {
    const { option, song, lostAt, heard = [] } = wish;
    const user = account();
    const job = await ask(client, wish, user);
    if (!job.ok) return failed(reasonOrLate(job));
    if (job.status !== 'done') return failed('late');
    const { jobId, songs = [], missed } = job;
    if (songs.length === 0) {
      await client.ack(jobId);
      return failed('upstream');
    }

    const files: string[] = [];
    const seconds: SongTake['seconds'] = [];
    let unusable: string | undefined;
    for (const version of songs) {
      const fetched = await client.fetchResult(version.url, 'audio', { jobId, label: 'song' });
      if (fetched.ok) {
        files.push(fetched.path);
        seconds.push(version.seconds);
      } else if (NEVER_RECEIVED.includes(fetched.reason)) unusable = fetched.reason;
      else {
        await discard(files);
        return failed(fetched.reason === 'space' ? 'space' : 'late');
      }
    }
    if (unusable && files.length === 0) {
      // Otherwise, the next press would ask for the same song.
      await parts()?.ledger.end(jobId);
      return failed(unusable);
    }
    const earlier = takesOf(user).filter((each) => each.jobId === jobId || heard.includes(each.takeId));
    const { name, kind } = asRecord(song) ?? {};
    const take: SongTake = {
      takeId: randomUUID(),
      account: user,
      jobId,
      at: lostAt ?? Date.now(),
      files,
      seconds,
      missed: (missed ?? 0) + songs.length - files.length || undefined,
      church: textOf(name),
      kind: typeof kind === 'string' ? kind : 'theme',
      option,
      kept: {},
    };
    await store.add(take);
    takes.set(take.takeId, take);
    for (const each of earlier) await replace(each, jobId);
    onArrived();
    const why = obstacle(user);
    return why ? failed(why) : madeSongOf(take);
  }

  const joinMake = createJoinedWork<OkAnswer<MadeSong>>();
  /** A press for a song that is just being fetched gets that one. */
  async function makeOnce(client: AiCreateClient, wish: SongWish): Promise<OkAnswer<MadeSong>> {
    const { option, song } = wish;
    const request = pickCreate({ kind: 'music', option, song }, client.isResultUrl) ?? song;
    const answer = await joinMake(JSON.stringify([account(), request]), () => make(client, wish));
    const wasGone = !answer.ok && answer.reason === 'gone' && wish.lostAt === undefined;
    return wasGone ? make(client, wish) : answer;
  }

  /** Returns the orders of all users whose songs come without another press. */
  async function lostSongs() {
    const orders = (await parts()?.ledger.openOfAll()) ?? [];
    return orders.flatMap(({ account: user, at, jobId, json: { kind, option, song } = {} }) => {
      const isKnown = released.has(jobId) || [...takes.values()].some((take) => take.jobId === jobId);
      return kind === 'music' && isOneOf(SONG_MAKE_OPTIONS, option) && !isKnown
        ? { user, wish: { option, song, lostAt: at } }
        : [];
    });
  }

  const arriving = createArriving(async () => {
    await reading;
    const client = parts()?.client;
    const lost = await lostSongs();
    for (const { user, wish } of lost) if (client && user === account()) await makeOnce(client, wish);
    const left = await lostSongs();
    if (left.length < lost.length) onArrived();
    return left.length === 0;
  }, patience);
  quitting.addEventListener('abort', arriving.stopAll);

  async function putAway(payload: unknown): Promise<OkAnswer<{ asset: KeptSong }>> {
    const { made, addLibraryFiles } = parts() ?? {};
    if (!made || !addLibraryFiles) return failed('off');
    const { takeId, index } = asRecord(payload) ?? {};
    const take = takes.get(takeId);
    if (!take || typeof index !== 'number' || !take.files[index]) return failed('missing');

    // The file is renamed, because the music library shows a track by its file name.
    const named = join(dirname(take.files[index]), `${titleOf(take)} ${index + 1}.mp3`);
    try {
      await copyFile(take.files[index], named);
      const asset = (await addLibraryFiles([named]).catch(() => null))?.added[0];
      if (asset?.kind !== 'music') return failed('add-failed');
      const { path, file, kind } = asset;
      await made.put(path, { kind, provider: 'elevenlabs', at: new Date().toISOString() }).catch(() => {});
      keptPaths.add(path);
      take.kept[index] = { path, file, kind };
      await store.update(take).catch(() => {});
      // Until its other version is stored, too, only the server could give that one again.
      if (store.isStored(take)) await release(take);
      return { ok: true, asset: take.kept[index] };
    } finally {
      await rm(named, { force: true }).catch(() => {});
    }
  }

  const keep = (payload: unknown): Promise<OkAnswer<{ asset: KeptSong }>> => inTurn(() => putAway(payload));

  /** Makes room for another song. What the user hasn't put away himself goes into the library, since it is paid for. */
  async function replace(take: SongTake, madeAs: string): Promise<void> {
    const { takeId, jobId, files, kept } = take;
    for (const index of jobId === madeAs ? [] : files.keys()) {
      if (kept[index]) continue;
      const answer = await keep({ takeId, index }).catch(() => failed('failed'));
      // For example on a full disk. The song then stays beside the new one.
      if (!answer.ok) return;
    }
    await dropTake(take, madeAs);
  }

  return {
    async lyrics(payload: unknown) {
      const client = parts()?.client;
      if (!client) return failed('off');
      const { song, onlyOpen } = asRecord(payload) ?? {};
      const request = { kind: 'music', option: 'song-lyrics', song } as const;
      const job = await client.create(request, { onlyOpen: onlyOpen === true });
      if (!job.ok) return failed(reasonOrLate(job));
      return job.status === 'done' && job.lyrics
        ? { ok: true as const, lyrics: job.lyrics }
        : failed('upstream');
    },

    async make(payload: unknown): Promise<OkAnswer<MadeSong>> {
      const client = parts()?.client;
      const { option, song, heard } = asRecord(payload) ?? {};
      if (!client) return failed('off');
      if (!isOneOf(SONG_MAKE_OPTIONS, option)) return failed('invalid');
      await reading;
      const shown = listOf(heard);
      const known = shown.flatMap((takeId) => takes.get(takeId) ?? []);
      // What has found a full disk is only on the server. The next song would find it full, too.
      for (const take of known) if (!(await store.attempt(take))) return failed('space');
      // Without this, the user couldn't have another song made from the same lyrics.
      for (const take of known) await release(take);
      const answer = await makeOnce(client, { option, song, heard: shown });
      if (!answer.ok) arriving.fetchLater();
      return answer;
    },

    /** Fetches the songs that nobody waits for, because the application was closed or a press has failed. */
    fetchLost: () => arriving.fetchLater(),
    idle: arriving.idle,

    /** Returns the songs that the user has neither put away nor replaced, perhaps from an earlier run. */
    async heard(): Promise<OkAnswer<{ songs: MadeSong[]; isComing: boolean }>> {
      await reading;
      arriving.fetchLater();
      const isComing = (await lostSongs()).some(({ user }) => user === account());
      const made = takesOf(account()).map((take) => madeSongOf(take).catch(() => null));
      const songs = (await Promise.all(made)).filter((song) => song !== null).reverse();
      return { ok: true, songs, isComing };
    },

    keep,

    async showFolder(payload: unknown): Promise<OkAnswer> {
      const path = asRecord(payload)?.path;
      if (typeof path !== 'string' || !keptPaths.has(path)) return { ok: false };
      reveal(path);
      return { ok: true };
    },

    async drop(payload: unknown): Promise<OkAnswer> {
      const { takeId } = asRecord(payload) ?? {};
      const take = takesOf(account()).find((each) => each.takeId === takeId);
      if (take) await dropTake(take);
      return { ok: true };
    },

    /** Whether quitting would lose a song for which the disk has had no room. */
    hasUnstored: store.hasUnstored,
  };
}

export const registerSongIpc: ChurchStep = ({ deps }) => {
  const quitting = new AbortController();
  const songs = createSongHandlers({
    parts: deps.aiParts,
    dir: join(deps.userDataDir, 'church', 'songs'),
    account: deps.account,
    reveal: deps.reveal,
    onArrived: () => listener && pushToAsker(listener, 'church:song-arrived', null),
    quitting: quitting.signal,
  });
  deps.registerHandle('church:song-lyrics', safe(songs.lyrics));
  /** The page that last asked for the songs is told of the next one. */
  let listener: AskerEvent | undefined;
  deps.busyTests.set(songs.hasUnstored, 'unsaved');
  deps.registerHandle('church:song-make', safe(songs.make));
  deps.registerHandle(
    'church:song-heard',
    safe((_request, event) => {
      listener = event;
      return songs.heard();
    }),
  );
  deps.registerHandle('church:song-keep', safe(songs.keep));
  deps.registerHandle('church:song-reveal', safe(songs.showFolder));
  deps.registerHandle('church:song-drop', safe(songs.drop));
  songs.fetchLost();
  return { cancel: () => quitting.abort(), idle: songs.idle };
};
