import { Captions, Pause, Play } from 'lucide-react';
import { useState } from 'react';
import type { OfEpisode, ShownEpisode, ShownRun } from '#church/drama/requests.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { FilmDialog } from '#ui/kit/films/film-dialog.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './drama.module.css';
import { dramaReasonText, LOOKS, RUN, STAGES, STATUS_NAMES, STORY_NAMES, secondsText } from './ko-drama.ts';
import {
  acceptCast,
  type EpisodeState,
  episodeKey,
  openEpisode,
  rebuild,
  resumeRun,
  runsStore,
  stopRun,
} from './runs-store.ts';
import { Storyboard } from './storyboard.tsx';

const TONES = {
  todo: undefined,
  running: 'accent',
  paused: 'warn',
  failed: 'fail',
  'build-failed': 'fail',
  done: 'ok',
} as const;

type Progress = EpisodeState['progress'];

const castWaitMs = (progress: Progress) => (progress && 'waitMs' in progress ? progress.waitMs! : null);

function CastWait({ runId, leftMs, off }: { runId: string; leftMs: number; off: string | false }) {
  return (
    <StatusRow text={RUN.castWait(Math.ceil(leftMs / 1000))}>
      <Button kind="main" off={off} onClick={() => acceptCast(runId)}>
        {RUN.castOk}
      </Button>
    </StatusRow>
  );
}

function ProgressRow({ progress, otherwise }: { progress: Progress; otherwise: string }) {
  const label = progress ? STAGES[progress.step] : otherwise;
  if (progress && 'ratio' in progress)
    return <StatusRow text={label} progress={{ percent: progress.ratio * 100, label }} />;
  const { done = 0, total = 0 } = progress ?? {};
  if (total < 2) return <StatusRow text={label} progress={{ percent: null, label }} />;
  const shown = Math.min(done, total);
  return (
    <StatusRow text={`${label} (${shown}/${total})`} progress={{ percent: (100 * shown) / total, label }} />
  );
}

function Episode({ of, episode, startsOpen }: { of: OfEpisode; episode: ShownEpisode; startsOpen: boolean }) {
  const { progress, doing, failure } = useStore(runsStore, (state) => state.episodes[episodeKey(of)]) ?? {};
  const [isPlaying, setPlaying] = useState(false);
  const [wantsBoard, setWantsBoard] = useState<boolean | null>(null);
  const { status, videoUrl, kind, seconds, style, mode } = episode;
  const title = episode.title || RUN.untitled;
  const isGone = status === 'done' && !videoUrl;
  const waitMs = status === 'running' ? castWaitMs(progress) : null;
  const showsBoard = waitMs !== null || (wantsBoard ?? startsOpen);
  const off = Boolean(doing) && RUN.isBusy;
  const facts = [
    kind && STORY_NAMES[kind],
    seconds && secondsText(seconds),
    LOOKS.style[style].name,
    LOOKS.mode[mode].name,
  ];
  const isRedrawn = status === 'done' && doing && doing.what !== 'open';
  const work = isRedrawn ? (
    <ProgressRow progress={progress?.step === 'build' ? progress : undefined} otherwise={RUN.redrawing} />
  ) : (
    status === 'running' && waitMs === null && <ProgressRow progress={progress} otherwise={RUN.working} />
  );
  const reason =
    failure ?? (status === 'failed' ? (episode.why ?? 'upstream') : status === 'build-failed' && 'build');
  return (
    <article className={styles.episode} aria-label={title}>
      <header className={styles.line}>
        <h3>{title}</h3>
        <Chip tone={TONES[status]}>{STATUS_NAMES[status]}</Chip>
        {/* Takes the place of the facts, since the scenes below would move under the mouse in a row of its own. */}
        {work || <p>{facts.filter(Boolean).join(' · ')}</p>}
        <Button kind="quiet" pressed={showsBoard} onClick={() => setWantsBoard(!showsBoard)}>
          {RUN.board}
        </Button>
        {videoUrl && (
          <>
            <Button icon={<Play size={15} />} onClick={() => setPlaying(true)}>
              {RUN.play}
            </Button>
            <Button
              icon={<Captions size={15} />}
              busy={doing?.what === 'open'}
              off={off}
              onClick={() => openEpisode(of)}
            >
              {episode.projectMade ? RUN.reopen : RUN.open}
            </Button>
          </>
        )}
      </header>
      {waitMs !== null && <CastWait runId={of.runId} leftMs={waitMs} off={off} />}
      {(episode.rebuild || isGone) && !doing && (
        <StatusRow text={isGone ? RUN.gone : RUN.waitsForBuild}>
          <Button onClick={() => rebuild(of)}>{isGone ? RUN.joinAgain : RUN.rebuild}</Button>
        </StatusRow>
      )}
      <OutcomeLine outcome={reason ? { text: dramaReasonText(reason), failed: true } : null} />
      {showsBoard && <Storyboard of={of} episode={episode} doing={doing} waitsForCast={waitMs !== null} />}
      {isPlaying && videoUrl && <FilmDialog title={title} url={videoUrl} onClose={() => setPlaying(false)} />}
    </article>
  );
}

export function RunCard({ run, isNewest }: { run: ShownRun; isNewest: boolean }) {
  const { runId, status, stopReason, items } = run;
  const asked = useStore(runsStore, (state) => state.asked[runId]);
  const isGoing = status === 'running' || asked !== undefined;
  const hasOpenWork = status === 'paused' || items.some((item) => item.status === 'build-failed');
  const isQueued = !items.some((item) => item.status === 'running');
  const going = asked === 'stop' ? RUN.stopping : isQueued && RUN.queued;
  const note = isGoing ? going : stopReason && dramaReasonText(stopReason);
  return (
    <div className={styles.run}>
      <div className={styles.line}>
        <p>{`${dateText(new Date(run.createdAt).toISOString(), new Date())} · ${RUN.count(items.length)}`}</p>
        {note && <span role="status">{note}</span>}
        {isGoing && (
          <Button icon={<Pause size={15} />} busy={asked === 'stop'} onClick={() => stopRun(runId)}>
            {RUN.stop}
          </Button>
        )}
        {!isGoing && hasOpenWork && (
          <Button icon={<Play size={15} />} onClick={() => resumeRun(runId)}>
            {RUN.resume}
          </Button>
        )}
      </div>
      {items.map((episode) => (
        <Episode
          key={episode.index}
          of={{ runId, item: episode.index }}
          episode={episode}
          startsOpen={isNewest || episode.status === 'running'}
        />
      ))}
    </div>
  );
}
