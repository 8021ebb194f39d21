import { Scissors, ScrollText, Sparkles, Undo2, Volume2, VolumeOff } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { secondsOfLength, sentencesIn } from '#editing/proposals/asking/ask.ts';
import { avoidRangesOf, moreButtonState } from '#editing/proposals/asking/avoid-ranges.ts';
import { genreSpots, liesInSpots } from '#editing/proposals/asking/genre-spots.ts';
import { withEarlier } from '#editing/proposals/asking/session-scenes.ts';
import { isTextSession } from '#editing/proposals/text-session.ts';
import { candidateRanges } from '#shared/project/checks/recommendation.ts';
import type { Template } from '#shared/project/looks/templates.ts';
import type { CandidateView, Project, RecommendSession } from '#shared/project/project-types.ts';
import { clockText } from '#shared/time-text.ts';
import { FlowBar } from '#ui/features/intake/flow-bar.tsx';
import { templateOfKept } from '#ui/features/kept-look/kept-look.ts';
import { useKeep } from '#ui/features/kept-look/use-keep.ts';
import { AutoMusicCheck } from '#ui/features/sound/auto-music-check.tsx';
import { candidateLanes } from '#ui/features/timeline/scale/timeline-layout.ts';
import { timelineMedia } from '#ui/features/timeline/timeline-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { UNPLAYED_TEXTS } from '#ui/kit/controls/ko-kit.ts';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { lacksPicture, lacksSound, useUnplayed } from '#ui/kit/films/playable.ts';
import { Slot } from '#ui/places/placed.tsx';
import type { FlowApply } from '#ui/places/steps.ts';
import { CandidateCard } from './cards/candidate-card.tsx';
import { CardMusic } from './cards/card-extras.tsx';
import { useCardMoves } from './cards/card-moves.ts';
import { CardTools } from './cards/card-tools.tsx';
import { ClipChoices, type CoverSearch, useCoverSearch } from './cards/clip-choices.tsx';
import { PiecesDialog } from './cards/pieces-dialog.tsx';
import { RecommendBand } from './cards/recommend-band.tsx';
import { useSceneMusic } from './cards/use-scene-music.ts';
import { askOf, type Offers } from './flow/ask-choices.ts';
import { setFlow, toldOf, useFlow } from './flow/flow-store.ts';
import { askMoreCandidates, cancelRecommend } from './flow/recommend-run.ts';
import { CHOICES, GENRE_NAMES, PICK, PIECES, RUN, VIEW } from './ko-pick.ts';
import styles from './pick.module.css';
import {
  changeSession,
  clipOfCandidate,
  cutsOfScene,
  flowOfSession,
  ownClipCommands,
  type PickedClips,
  payloadOfScene,
  pickedCommands,
  saveSession,
  shownCandidates,
  translationOf,
  viewOf,
} from './pick.ts';

/** How many scenes are prepared before the user has chosen any. */
const PREPARED_AHEAD = 3;

/** The layout of the cards depends on their number: wide rows, normal size, or as many as fit. */
const roomOf = (count: number) => (count <= 3 ? 'wide' : count === 4 ? undefined : 'full');

declare module '#ui/places/feature.ts' {
  interface Slots {
    /** Buttons for other ways of making clips, before the screen's own buttons. */
    'pick-foot': Pick<PickScreenProps, 'project' | 'onClips'>;
  }
}

export interface PickScreenProps {
  project: Project;
  /** Null when the video contains no speech. */
  session: RecommendSession | null;
  offers: Offers;
  hasServer: boolean;
  /** Makes the clips and opens the first of them. */
  onClips: (clips: PickedClips, flow?: FlowApply) => void;
  onAsk?: () => void;
  onHome: () => void;
  onResume?: () => void;
}

function moreOf({ project, session, offers }: PickScreenProps) {
  if (!session || isTextSession(session)) return { show: false, why: null };
  const { range, lengths } = askOf(project, session);
  return moreButtonState({
    supported: offers.more,
    count: session.candidates.length,
    range,
    durationSeconds: project.source?.durationSeconds || range.to,
    ranges: avoidRangesOf(session.candidates),
    targetSeconds: secondsOfLength(lengths[0]!),
  });
}

export function PickScreen(props: PickScreenProps) {
  const { project, session, onClips, onHome, onResume } = props;
  const [withScript, setScript] = useState(false);
  const [muted, setMuted] = useState(true);
  const unplayed = useUnplayed(project.source?.playbackUrl);
  const cover = useCoverSearch(project);
  const { busy } = useFlow(project.id);
  const picked = session?.view?.picked ?? [];
  const more = moreOf(props);

  const make = (ids: readonly string[], exportNow = false) => {
    const clips = pickedCommands(project, session!, new Set(ids));
    const existingClipIds = clips.clipIds.filter((clipId) => project.clips.some(({ id }) => id === clipId));
    onClips(clips, {
      ...flowOfSession(project, session!, clips),
      ...(exportNow && { exportNow, existingClipIds }),
    });
  };
  const off = picked.length === 0 ? PICK.goOff : cover.state === 'running' && CHOICES.covers.running;
  return (
    <div className={styles.screen}>
      <FlowBar project={project} at={2} onHome={onHome}>
        {session && (
          <>
            <Button
              kind="quiet"
              icon={muted ? <VolumeOff size={16} /> : <Volume2 size={16} />}
              off={lacksSound(unplayed) && UNPLAYED_TEXTS.sound}
              onClick={() => setMuted(!muted)}
            >
              {muted ? PICK.sound : PICK.mute}
            </Button>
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
        {session ? (
          <Cards {...props} {...{ session, cover, withScript, muted }} onEdit={(id) => make([id])} />
        ) : (
          <PanelState kind="empty" title={PICK.none} text={PICK.noneNext} />
        )}
      </main>
      <footer className={styles.foot}>
        <span>{session && PICK.picked(picked.length)}</span>
        <Slot name="pick-foot" props={{ project, onClips }} />
        {onResume && (
          <Button kind="quiet" size="large" onClick={onResume}>
            {PICK.resume}
          </Button>
        )}
        {more.show && (
          <Button
            size="large"
            busy={busy === 'more'}
            off={more.why && RUN.moreOff[more.why]}
            onClick={() => void askMoreCandidates(project, session!)}
          >
            {RUN.more}
          </Button>
        )}
        <Button
          kind={session ? 'quiet' : 'main'}
          size="large"
          onClick={() => onClips(ownClipCommands(project))}
        >
          {PICK.own}
        </Button>
        {session && (
          <>
            <Button size="large" off={off} title={PICK.exportNowTip} onClick={() => make(picked, true)}>
              {PICK.exportNow}
            </Button>
            <Button kind="main" size="large" off={off} onClick={() => make(picked)}>
              {PICK.go(picked.length)}
            </Button>
          </>
        )}
      </footer>
    </div>
  );
}

interface CardsProps extends PickScreenProps {
  session: RecommendSession;
  cover: CoverSearch;
  withScript: boolean;
  muted: boolean;
  onEdit: (id: string) => void;
}

function Cards(props: CardsProps) {
  const { project, session, offers, hasServer, cover, withScript, muted, onAsk, onEdit } = props;
  const [source, transcript] = [project.source!, project.transcript!];
  const flow = useFlow(project.id);
  const { busy, shown } = flow;
  const [active, setActive] = useState<string | null>(null);
  const [bundleId, setBundleId] = useState<string | null>(null);
  const bundle = session.candidates.find(({ id }) => id === bundleId);
  const list = useRef<HTMLUListElement>(null);
  const [look, setLook] = useState<Template | null>(null);
  useKeep(project.id, (kept) => setLook(kept.look && templateOfKept(kept.look)));
  const unplayed = useUnplayed(source.playbackUrl);
  const music = useSceneMusic(project, session);
  const view = useMemo(() => viewOf(session), [session]);
  const candidates = useMemo(() => shownCandidates(session.candidates, view), [session, view]);
  const lanes = useMemo(() => candidateLanes(session.candidates, source.durationSeconds), [session, source]);
  const isOwn = isTextSession(session);
  const { genre, lengths, range } = askOf(project, session);
  const length = lengths[0]!;
  const spots = useMemo(
    () => (isOwn ? [] : genreSpots(sentencesIn(transcript, range), genre, secondsOfLength(length))),
    [isOwn, transcript, range, genre, length],
  );
  useCardMoves(list, candidates.map(({ id }) => id).join());

  // Prepares the timeline of the scenes that the user will probably edit.
  useEffect(() => {
    const likely = [
      ...candidates.filter(({ id }) => view.picked.includes(id)),
      ...candidates.filter(({ id }) => id === active),
      ...candidates.slice(0, PREPARED_AHEAD),
    ];
    return timelineMedia.prepareAhead(likely.map((scene) => cutsOfScene(scene, { source, transcript })));
  }, [candidates, view, active, source, transcript]);

  const setView = (change: Partial<CandidateView>) =>
    changeSession(project.id, (now) => ({ view: { ...viewOf(now), ...change } }));
  const toggle = (id: string) =>
    setView({
      picked: view.picked.includes(id) ? view.picked.filter((other) => other !== id) : [...view.picked, id],
    });
  const show = (id: string) => {
    if (view.length !== 'all' && !candidates.some((one) => one.id === id)) setView({ length: 'all' });
    requestAnimationFrame(() =>
      list.current
        ?.querySelector(`[data-candidate="${CSS.escape(id)}"]`)
        ?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }),
    );
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when a search or an answer names a card
  useEffect(() => void (shown && show(shown.id)), [shown]);

  const wishOff = busy ? RUN.busy : moreOf(props).why === 'full' && RUN.moreOff.full;
  const takesWishes = hasServer && (isOwn || offers.more);
  return (
    <>
      <header className={styles.head}>
        <div>
          <h1>{(isOwn ? PICK.title : PICK.aiTitle)(session.candidates.length)}</h1>
          <p>{unplayed ? UNPLAYED_TEXTS[unplayed] : PICK.hint}</p>
        </div>
        <p className="figures">
          {PICK.facts(clockText(source.durationSeconds), transcript.sentences.length)}
        </p>
        {(session.earlier?.length ?? 0) > 0 && (
          <Button
            kind="quiet"
            icon={<Undo2 size={14} />}
            off={busy && RUN.busy}
            onClick={() => {
              saveSession(withEarlier(session));
              setFlow(project.id, { outcome: null });
            }}
          >
            {PICK.earlier}
          </Button>
        )}
        <Button icon={hasServer && <Sparkles size={14} />} onClick={onAsk}>
          {!hasServer ? PICK.otherWay : isOwn ? PICK.ask : PICK.askAgain}
        </Button>
      </header>
      <RecommendBand
        source={source}
        sentences={transcript.sentences}
        spans={lanes.flatMap(({ candidate: { id: key, title }, lane, pieces }) =>
          pieces.map(({ start, end }) => {
            return { key, title, lane, from: start, to: end, isPicked: view.picked.includes(key) };
          }),
        )}
        activeKey={active}
        onSpan={show}
      />
      <CardTools
        {...{ project, session, view }}
        wish={takesWishes ? { limit: offers.instructionsLimit, off: wishOff } : null}
        onView={setView}
      >
        <AutoMusicCheck />
        <ClipChoices {...{ project, session, cover }} />
      </CardTools>
      <div className={styles.told}>
        {busy === 'more' ? (
          <p className={styles.looking} role="status">
            <Spinner />
            {RUN.looking}
            <Button kind="quiet" onClick={() => cancelRecommend(project.id, true)}>
              {RUN.cancel}
            </Button>
          </p>
        ) : (
          <OutcomeLine outcome={toldOf(flow)} />
        )}
      </div>
      {candidates.length === 0 && (
        <PanelState
          kind="empty"
          title={VIEW.none}
          action={{ label: VIEW.showAll, onClick: () => setView({ length: 'all' }) }}
        />
      )}
      <ul ref={list} className={styles.cards} data-room={roomOf(session.candidates.length)}>
        {candidates.map((candidate) => {
          const { id } = candidate;
          const isMade = clipOfCandidate(project, session, id) !== null;
          const { track, better = null } = music.choices.get(id) ?? {};
          return (
            <CandidateCard
              key={id}
              {...{ candidate, source, transcript, withScript, muted, onEdit }}
              byStills={lacksPicture(unplayed)}
              payloadOf={(scene) => payloadOfScene(project, session, scene, look)}
              look={isMade ? null : look}
              isPicked={view.picked.includes(id)}
              isMade={isMade}
              genreFit={liesInSpots(candidateRanges(candidate), spots) ? GENRE_NAMES[genre] : undefined}
              hasHook={session.hook !== undefined && candidate.hookAt !== undefined}
              language={translationOf(project, session)}
              onToggle={toggle}
              onActive={setActive}
            >
              {candidate.pieces && !isMade && (
                <Button
                  kind="quiet"
                  className={styles.edit}
                  icon={<Scissors size={14} />}
                  onClick={() => setBundleId(id)}
                >
                  {PIECES.title}
                </Button>
              )}
              {track && (
                <CardMusic
                  track={track}
                  better={better}
                  onNext={() => music.next(id)}
                  onPick={(trackId) => music.pick(id, trackId)}
                />
              )}
            </CandidateCard>
          );
        })}
      </ul>
      {bundle && <PiecesDialog project={project} candidate={bundle} onClose={() => setBundleId(null)} />}
    </>
  );
}
