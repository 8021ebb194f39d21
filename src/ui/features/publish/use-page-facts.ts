// Data that the publish page loads when it opens: from the server, TikTok's account, and each video's project.
import { useCallback, useEffect, useMemo, useState } from 'react';
import { type ClipFacts, clipFacts } from '#channel/publish/rules/clip-facts.ts';
import { type CreatorState, cleanCreatorInfo } from '#channel/publish/rules/tiktok-review.ts';
import type { FormFacts } from '#channel/publish/rules/upload-form.ts';
import { type ClipChapters, clipChapters } from '#channel/publish/rules/youtube-chapters.ts';
import { isVoiceOld } from '#editing/scratch/made/film-lines.ts';
import { outdatedNote } from '#editing/script/follow-words.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { clipState, isOutdated } from '#shared/project/clip-digest.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import type { SocialAccount } from '#shared/social.ts';
import { loadProject } from './hand-off.ts';
import { VIDEO } from './ko-publish.ts';

/** A still of a few frames before the content doesn't shift the chapters. */
const LEAD_SECONDS = 0.5;

export interface FilmFacts extends ClipChapters {
  /** Null when the clip no longer exists. */
  clip: ClipFacts | null;
  /** The clip has changed since its export. */
  stale: boolean;
  outdated?: string;
  youtubeStandard: boolean;
  isVoiceOld: boolean;
  credits: string[];
}

export function useServerCheck() {
  const [check, setCheck] = useState<FormFacts['serverCheck']>('loading');
  const checkAgain = useCallback(async () => {
    const answer = await qxDesktop!.shorts.social.features().catch(() => null);
    setCheck(!answer || answer.unknown ? 'unknown' : 'done');
  }, []);
  useEffect(() => void checkAgain(), [checkAgain]);
  return { check, checkAgain };
}

export function useCreatorInfo(account: SocialAccount | undefined) {
  const [state, setState] = useState<CreatorState | null>(null);
  const { id: accountId, expiresAt } = account ?? {};
  const read = useCallback(async () => {
    setState(accountId ? { kind: 'loading' } : null);
    if (!accountId) return;
    const answer = await qxDesktop!.shorts.social.creatorInfo({ accountId }).catch(() => null);
    const info = answer?.ok ? cleanCreatorInfo(answer.info) : null;
    const isLost = answer?.ok === false && answer.reason === 'reconnect';
    setState(info ? { kind: 'ok', info } : { kind: isLost ? 'reconnect' : 'failed' });
  }, [accountId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a renewed connection keeps its id
  useEffect(() => void read(), [read, expiresAt]);
  return [state, read] as const;
}

async function chaptersOf(
  project: Project,
  clip: Clip,
  row: LibraryItem,
  stale: boolean,
): Promise<ClipChapters> {
  const payload = clip.plan?.chapters?.length ? buildPayload(project, clip.id) : null;
  if (!payload) return {};
  const { stage, getCaptionRows } = qxDesktop!.shorts;
  const [captions, rows] = await Promise.all([stage.captions(payload), getCaptionRows(payload)]).catch(
    () => [],
  );
  const offset = rows?.exportOffsetSeconds ?? null;
  const isMeasured = captions && offset !== null && !stale;
  const measured = isMeasured
    ? { requestedSeconds: captions.requested.seconds, spans: captions.timeMap.spans }
    : null;
  return clipChapters(clip, measured, {
    lead: (offset ?? 0) > LEAD_SECONDS,
    filmSeconds: row.durationSeconds,
  });
}

async function hasOldVoice(project: Project, clip: Clip): Promise<boolean> {
  if (!project.source?.scratch) return false;
  const film = await qxDesktop!.shorts.scratch.scenes({ projectId: project.id }).catch(() => null);
  return film?.ok === true && isVoiceOld(project, clip, film.scenes);
}

async function readFacts(rows: readonly LibraryItem[]) {
  const ids = [...new Set(rows.flatMap(({ projectId }) => projectId ?? []))];
  const hasStock = rows.some(({ stockPaths }) => stockPaths?.length);
  const [projects, stock] = await Promise.all([
    Promise.all(ids.map(loadProject)),
    hasStock ? qxDesktop!.shorts.stock.status().catch(() => null) : null,
  ]);
  return Promise.all(
    rows.map(async (row) => {
      const project = projects.find((each) => each?.id === row.projectId);
      const clip = project?.clips.find(({ id }) => id === row.clipId);
      const lines = [
        ...(row.credit ? [row.credit] : []),
        ...(row.stockPaths ?? []).flatMap((path) => stock?.credits[path]?.text ?? []),
        ...(row.emojiCredit ? [VIDEO.emojiCredit] : []),
        ...(project?.source?.scratch?.credits ?? []).map(({ text }) => text),
      ];
      const stale = !!project && !!clip && isOutdated(row, clipState(project, clip.id));
      const chapters = project && clip ? await chaptersOf(project, clip, row, stale) : {};
      const youtubeStandard = project?.source?.youtube?.license === 'standard';
      return {
        ...chapters,
        clip,
        videoPath: project?.source?.path,
        stale,
        outdated: clip && outdatedNote(clip),
        youtubeStandard,
        isVoiceOld: !stale && !!project && !!clip && (await hasOldVoice(project, clip)),
        credits: [...new Set(lines)],
      };
    }),
  );
}

/** Null until the facts are loaded. Silences follow later, because measuring a long source takes a while. */
export function useFilmFacts(rows: readonly LibraryItem[]): FilmFacts[] | null {
  const [read, setRead] = useState<Awaited<ReturnType<typeof readFacts>> | null>(null);
  const [silences, setSilences] = useState<Record<string, Parameters<typeof clipFacts>[1]>>({});
  const key = rows.map(({ id }) => id).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the rows
  useEffect(() => {
    let isShown = true;
    setRead(null);
    void readFacts(rows).then(async (facts) => {
      if (isShown) setRead(facts);
      for (const videoPath of new Set(facts.flatMap((each) => (each.clip && each.videoPath) || []))) {
        const map = isShown ? await qxDesktop!.shorts.getSilenceMap({ videoPath }).catch(() => null) : null;
        if (map) setSilences((known) => ({ ...known, [videoPath]: map.intervals }));
      }
    });
    return () => {
      isShown = false;
    };
  }, [key]);
  return useMemo(
    () =>
      read?.map(({ clip, videoPath = '', ...facts }) => ({
        ...facts,
        clip: clip ? clipFacts(clip, silences[videoPath] ?? null) : null,
      })) ?? null,
    [read, silences],
  );
}
