import { ScrollText, Volume2, VolumeOff } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { sortCandidateRows } from '#editing/proposals/candidate-cuts.ts';
import type { Project, RecommendSession } from '#shared/project/project-types.ts';
import { FlowBar } from '#ui/features/intake/flow-bar.tsx';
import { timelineMedia } from '#ui/features/timeline/timeline-store.ts';
import { Button, IconButton } from '#ui/kit/button.tsx';
import { UNPLAYED_TEXTS } from '#ui/kit/ko-kit.ts';
import { PanelState } from '#ui/kit/panel.tsx';
import { lacksPicture, lacksSound, useUnplayed } from '#ui/kit/playable.ts';
import { Slot } from '#ui/places/placed.tsx';
import type { FlowApply } from '#ui/places/steps.ts';
import { CandidateCard } from './candidate-card.tsx';
import { PICK } from './ko-pick.ts';
import styles from './pick.module.css';
import { clipOfCandidate, cutsOfScene, ownClipCommands, type PickedClips, pickedCommands } from './pick.ts';
import { RecommendBand } from './recommend-band.tsx';

/** So many scenes are prepared before the user has shown which he likes. */
const PREPARED_AHEAD = 3;

/** How the cards share the room: each a whole row of text beside its picture, at their own size, or as many as fit. */
const roomOf = (count: number) => (count <= 3 ? 'wide' : count === 4 ? undefined : 'full');

declare module '#ui/places/feature.ts' {
  interface Slots {
    /** Other ways to make clips, before the screen's own buttons. */
    'pick-foot': Pick<PickScreenProps, 'project' | 'onClips'>;
  }
}

export interface PickScreenProps {
  project: Project;
  /** Null when nothing was said. */
  session: RecommendSession | null;
  /** Makes the clips and opens the first of them. */
  onClips: (clips: PickedClips, flow?: FlowApply) => void;
  onHome: () => void;
  /** Back to the clips that the project has already. */
  onResume?: () => void;
}

export function PickScreen({ project, session, onClips, onHome, onResume }: PickScreenProps) {
  const { source, transcript } = project;
  const [picked, setPicked] = useState<ReadonlySet<string>>(new Set());
  const [active, setActive] = useState<string | null>(null);
  const [withScript, setScript] = useState(false);
  const [muted, setMuted] = useState(true);
  const list = useRef<HTMLUListElement>(null);
  const candidates = useMemo(() => {
    const rows = (session?.candidates ?? []).map((candidate, index) => ({ candidate, index }));
    return sortCandidateRows(rows, 'time').map((row) => row.candidate);
  }, [session]);

  const unplayed = useUnplayed(source?.playbackUrl);

  // The timeline of what is likely to be edited is made while the user still chooses.
  useEffect(() => {
    const likely = [
      ...candidates.filter(({ id }) => picked.has(id)),
      ...candidates.filter(({ id }) => id === active),
      ...candidates.slice(0, PREPARED_AHEAD),
    ];
    return timelineMedia.prepareAhead(likely.map((scene) => cutsOfScene(scene, { source, transcript })));
  }, [candidates, picked, active, source, transcript]);

  const toggle = (id: string) =>
    setPicked((before) => {
      const next = new Set(before);
      if (!next.delete(id)) next.add(id);
      return next;
    });
  const show = (id: string) =>
    list.current
      ?.querySelector(`[data-candidate="${CSS.escape(id)}"]`)
      ?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  const edit = (ids: ReadonlySet<string>) => session && onClips(pickedCommands(project, session, ids));
  const exportNow = () => {
    const clips = pickedCommands(project, session!, picked);
    const existingClipIds = clips.clipIds.filter((clipId) => project.clips.some(({ id }) => id === clipId));
    onClips(clips, { exportNow: true, existingClipIds });
  };
  const own = () => onClips(ownClipCommands(project));
  return (
    <div className={styles.screen}>
      <FlowBar project={project} at={2} onHome={onHome}>
        {candidates.length > 0 && (
          <>
            <IconButton
              icon={muted ? <VolumeOff size={16} /> : <Volume2 size={16} />}
              label={muted ? PICK.sound : PICK.mute}
              pressed={!muted}
              off={lacksSound(unplayed) && UNPLAYED_TEXTS.sound}
              onClick={() => setMuted(!muted)}
            />
            <Button
              kind="quiet"
              icon={<ScrollText size={16} />}
              pressed={withScript}
              onClick={() => setScript(!withScript)}
            >
              {PICK.script}
            </Button>
          </>
        )}
      </FlowBar>
      <main className={styles.body}>
        {session && source && transcript ? (
          <>
            <header className={styles.head}>
              <h1>{PICK.title(candidates.length)}</h1>
              <p>{unplayed ? UNPLAYED_TEXTS[unplayed] : PICK.hint}</p>
            </header>
            <RecommendBand
              videoUrl={source.playbackUrl}
              durationSeconds={source.durationSeconds}
              spans={candidates.map(({ id, title, startSeconds, endSeconds }) => ({
                key: id,
                title,
                from: startSeconds,
                to: endSeconds,
                isPicked: picked.has(id),
              }))}
              activeKey={active}
              onSpan={show}
            />
            <ul ref={list} className={styles.cards} data-room={roomOf(candidates.length)}>
              {candidates.map((candidate) => (
                <CandidateCard
                  key={candidate.id}
                  {...{ candidate, source, transcript, withScript, muted }}
                  byStills={lacksPicture(unplayed)}
                  isPicked={picked.has(candidate.id)}
                  isMade={clipOfCandidate(project, session, candidate.id) !== null}
                  onToggle={toggle}
                  onEdit={(id) => edit(new Set([id]))}
                  onActive={setActive}
                />
              ))}
            </ul>
          </>
        ) : (
          <PanelState kind="empty" title={PICK.none} text={PICK.noneNext} />
        )}
      </main>
      <footer className={styles.foot}>
        <span>{session && PICK.picked(picked.size)}</span>
        <Slot name="pick-foot" props={{ project, onClips }} />
        {onResume && (
          <Button kind="quiet" size="large" onClick={onResume}>
            {PICK.resume}
          </Button>
        )}
        <Button kind={session ? 'plain' : 'main'} size="large" onClick={own}>
          {PICK.own}
        </Button>
        {session && (
          <Button
            size="large"
            off={picked.size === 0 && PICK.goOff}
            title={PICK.exportNowTip}
            onClick={exportNow}
          >
            {PICK.exportNow}
          </Button>
        )}
        {session && (
          <Button kind="main" size="large" off={picked.size === 0 && PICK.goOff} onClick={() => edit(picked)}>
            {PICK.go(picked.size)}
          </Button>
        )}
      </footer>
    </div>
  );
}
