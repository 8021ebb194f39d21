import { type ReactNode, useEffect, useState } from 'react';
import type { FfmpegNeed } from '#media/ffmpeg/check-ffmpeg.ts';
import { watchLink } from '#projects/youtube-link.ts';
import type { UpdateState } from '#server/requests.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { go, goHome } from '#ui/places/place.ts';
import styles from './home.module.css';
import { autoDraftLine, ffmpegLine, isChannelWatchState, updateLine } from './home-lines.ts';
import { intake } from './home-store.ts';
import { AUTO_DRAFT, UPDATE, WATCH } from './ko-home.ts';
import { useProjectNames } from './use-project-names.ts';

type Read = () => Promise<unknown>;
type Follow = (take: (state: unknown) => void) => () => void;

function useCoreState(read: Read, follow: Follow): unknown {
  const [state, setState] = useState<unknown>(null);
  useEffect(() => {
    let isNewer = false;
    const take = (next: unknown) => {
      isNewer = true;
      setState(next);
    };
    const unsubscribe = follow(take);
    read()
      .then((first) => isNewer || setState(first))
      .catch(() => {});
    return () => {
      isNewer = true;
      unsubscribe();
    };
  }, [read, follow]);
  return state;
}

interface LineProps {
  text: string;
  detail?: string;
  children?: ReactNode;
}

export function HomeLine({ text, detail, children }: LineProps) {
  return (
    <div className={styles.line} role="status">
      <strong>{text}</strong>
      {detail && <span>{detail}</span>}
      {children}
    </div>
  );
}

/** Checked when the page is idle, because the start itself doesn't need ffmpeg. */
async function askFfmpegNeed(): Promise<FfmpegNeed | null> {
  await new Promise((resolve) => requestIdleCallback(resolve));
  return (await qxDesktop!.shorts.checkFfmpeg()).need;
}
let ffmpegNeed: Promise<FfmpegNeed | null> | undefined;

export function FfmpegLine() {
  const [need, setNeed] = useState<FfmpegNeed | null>(null);
  useEffect(() => {
    ffmpegNeed ??= askFfmpegNeed();
    ffmpegNeed.then(setNeed, () => {});
  }, []);
  return need && <HomeLine {...ffmpegLine(need)} />;
}

export function UpdateNotice() {
  const { updates } = qxDesktop!.shorts;
  const state = useCoreState(updates.getState, updates.onState);
  const line = updateLine(state as UpdateState | null);
  if (!line) return null;
  const { download, install, check: retry } = updates;
  return (
    <HomeLine text={line.text}>
      {line.action && (
        <Button onClick={() => pressed<unknown>({ download, install, retry }[line.action!]())}>
          {UPDATE.actions[line.action]}
        </Button>
      )}
    </HomeLine>
  );
}

/**
 * Shows the first new video of a watched channel. Its link is put into the link field; nothing starts automatically.
 */
export function WatchLine() {
  const busy = useStore(intake, (state) => state.busy !== false);
  const watch = qxDesktop!.shorts.channelWatch;
  const state = useCoreState(watch.get, watch.onState);
  const next = isChannelWatchState(state) ? state.pending[0] : undefined;
  if (!next) return null;
  const { videoId, title, channelTitle } = next;
  const make = () => {
    // The card of another link would cover the field.
    intake.closeCard();
    intake.setLink(watchLink(videoId));
    goHome();
    watch.seen({ videoId }).catch(() => {});
  };
  return (
    <HomeLine text={WATCH.label} detail={[title, channelTitle].filter(Boolean).join(' · ')}>
      <Button busy={busy} onClick={make}>
        {WATCH.make}
      </Button>
    </HomeLine>
  );
}

/** Shows shorts that were drafted while the user was away. Running work has no button. */
export function AutoDraftLine() {
  const drafts = qxDesktop!.shorts.autoDraft;
  const line = autoDraftLine(useCoreState(drafts.get, drafts.onState));
  const names = useProjectNames(line?.open ? [line.open] : []);
  if (!line) return null;
  const answer = () => {
    if (line.open) go({ screen: 'editor', projectId: line.open });
    drafts.viewed({}).catch(() => {});
  };
  return (
    <HomeLine text={line.text} detail={line.open && names.get(line.open)}>
      {(line.kind === 'ready' || line.kind === 'note') && (
        <Button onClick={answer}>{line.open ? AUTO_DRAFT.view : AUTO_DRAFT.okay}</Button>
      )}
    </HomeLine>
  );
}
