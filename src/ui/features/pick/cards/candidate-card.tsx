import { Check, Film } from 'lucide-react';
import { type ReactNode, useMemo, useRef, useState } from 'react';
import { withTiedWords } from '#captions/korean-breaks.ts';
import { PROPOSALS } from '#editing/ko-editing.ts';
import { sermonTitleLines } from '#editing/proposals/candidate-cuts.ts';
import { candidateChips, candidateScriptLines } from '#editing/proposals/recommendation.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { churchExtraOf } from '#shared/project/checks/church-extra.ts';
import type { Template } from '#shared/project/looks/templates.ts';
import type {
  ProjectSource,
  RecommendCandidate,
  SourceSpan,
  Transcript,
} from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { clockText } from '#shared/time-text.ts';
import { useLookFace } from '#ui/features/kept-look/look-face.ts';
import { LookGround } from '#ui/features/kept-look/look-ground.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import { CARD, PICK } from '../ko-pick.ts';
import styles from '../pick.module.css';
import { cutsOfScene, firstWords } from '../pick.ts';
import { CandidatePlayer } from './candidate-player.tsx';
import { CardLines } from './card-extras.tsx';
import { SceneCaption } from './scene-caption.tsx';

/** The background is blurred, so a tiny picture is enough. */
const BACKGROUND_WIDTH = 32;
/** Seconds into the speech at which the still is taken, because a person should look as if speaking. */
const STILL_DELAY_SECONDS = 0.4;

interface CandidateCardProps {
  candidate: RecommendCandidate;
  source: ProjectSource;
  transcript: Transcript;
  isPicked: boolean;
  /** The scene already has a clip in the editor. */
  isMade: boolean;
  /** The clip will begin with the sentence that the server has marked. */
  hasHook: boolean;
  /** The genre's name, when the scene is the one that fits it best. */
  genreFit?: string;
  language?: string;
  withScript: boolean;
  muted: boolean;
  /** The page can't play the source's video, so stills are shown. */
  byStills: boolean;
  payloadOf: (candidateId: string) => RenderPayload | null;
  /** The look kept for new clips; null for a scene that won't wear it. */
  look: Template | null;
  onToggle: (id: string) => void;
  onEdit: (id: string) => void;
  onActive: (id: string | null) => void;
  children?: ReactNode;
}

export function CandidateCard({
  candidate,
  source,
  transcript,
  isPicked,
  isMade,
  hasHook,
  genreFit,
  language,
  withScript,
  muted,
  byStills,
  payloadOf,
  look,
  onToggle,
  onEdit,
  onActive,
  children,
}: CandidateCardProps) {
  const { id, title, score, reason } = candidate;
  const chips = candidateChips(candidate, { hookScene: hasHook, genreFit });
  const summary = churchExtraOf(candidate)?.summary;
  const [isOver, setOver] = useState(false);
  const [playedAt, setPlayedAt] = useState<SourceSeconds | null>(null);
  const ranges = useMemo(
    () =>
      cutsOfScene(candidate, { source, transcript }).map((cut) => ({
        start: cut.startSeconds,
        end: cut.endSeconds,
      })),
    [candidate, source, transcript],
  );
  const seconds = ranges.reduce((sum, { start, end }) => sum + end - start, 0);
  const kept = useLookFace(look?.design ?? {});
  const face = look ? kept : null;
  const heading = sermonTitleLines(candidate)?.join('\n') ?? title;
  const over = (is: boolean) => () => {
    setOver(is);
    setPlayedAt(null);
    onActive(is ? id : null);
  };
  return (
    <li className={styles.card} data-picked={isPicked || undefined} data-candidate={id}>
      <button
        type="button"
        className={styles.face}
        aria-pressed={isPicked}
        aria-label={PICK.choose(title)}
        data-spot={face?.spot}
        style={face ? { background: face.ground } : undefined}
        onClick={() => onToggle(id)}
        onPointerEnter={over(true)}
        onPointerLeave={over(false)}
      >
        <Preview source={source} at={ranges[0]?.start ?? 0} face={face}>
          {isOver && (
            <Player
              source={source}
              ranges={ranges}
              muted={muted}
              still={byStills ? playedAt : null}
              onTime={setPlayedAt}
            />
          )}
        </Preview>
        {isOver && (
          <SceneCaption
            filmOf={() => payloadOf(id)}
            sentences={transcript.sentences}
            at={playedAt}
            letters={face?.caption || null}
          />
        )}
        <Heading text={withTiedWords(heading)} letters={face?.title || null} />
        <span className={styles.length}>{clockText(seconds)}</span>
        <span className={styles.mark}>{isPicked && <Check size={14} strokeWidth={3} />}</span>
      </button>
      <div className={styles.text}>
        {(score !== undefined || chips.length > 0) && (
          <div className={styles.chips}>
            {score !== undefined && <Chip tone="ok">{CARD.score(score)}</Chip>}
            {chips.map(({ key, text }) => (
              <Chip key={key}>{text}</Chip>
            ))}
          </div>
        )}
        {reason && reason !== PROPOSALS.splitReason && <strong>{reason}</strong>}
        {summary && <p>{summary}</p>}
        {withScript || language ? (
          <CardLines lines={candidateScriptLines(transcript, candidate)} language={language} />
        ) : (
          !summary && <p>{firstWords(transcript, candidate)}</p>
        )}
        {children}
      </div>
      <Button kind="quiet" className={styles.edit} onClick={() => onEdit(id)}>
        {isMade ? PICK.open : PICK.edit}
      </Button>
    </li>
  );
}

type LookFace = ReturnType<typeof useLookFace>;

/** Without a title in the kept look, the scene's name is still needed to choose it. */
function Heading({ text, letters }: { text: string; letters: Exclude<LookFace['title'], false> | null }) {
  if (!letters) return <span className={styles.heading}>{text}</span>;
  const [first, ...others] = text.split('\n');
  return (
    <span className={styles.heading} data-worn style={letters.block}>
      <span style={letters.line1}>{first}</span>
      {others.length > 0 && '\n'}
      <span style={letters.line2}>{others.join('\n')}</span>
    </span>
  );
}

interface PreviewProps {
  source: ProjectSource;
  at: number;
  face: LookFace | null;
  children: ReactNode;
}

/**
 * Shows the scene in the look of a new clip. Unless another one is kept, that is the whole picture over a blurred copy of
 * itself.
 */
function Preview({ source, at, face, children }: PreviewProps) {
  const background = useRef<HTMLCanvasElement>(null);
  const paintBackground = (still: HTMLCanvasElement) => {
    const canvas = background.current!;
    canvas.width = BACKGROUND_WIDTH;
    canvas.height = Math.round((BACKGROUND_WIDTH * still.height) / still.width);
    canvas.getContext('2d')!.drawImage(still, 0, 0, canvas.width, canvas.height);
  };
  const { width, height } = source;
  const aspectRatio = width && height ? width / height : 16 / 9;
  const fills = face !== null && !face.fit;
  return (
    <>
      <canvas ref={background} className={styles.background} hidden={face !== null && !face.isBlurred} />
      {face?.picture && <LookGround picture={face.picture} className={styles.ground} />}
      <span className={styles.picture} style={fills ? { height: '100%' } : { aspectRatio }}>
        <Film size={22} />
        <VideoStill src={source.playbackUrl} at={at + STILL_DELAY_SECONDS} onPainted={paintBackground} />
        {children}
      </span>
    </>
  );
}

interface PlayerProps {
  source: ProjectSource;
  ranges: readonly SourceSpan[];
  muted: boolean;
  /** The second whose still is shown in place of a video that can't be played. */
  still: SourceSeconds | null;
  onTime: (seconds: SourceSeconds) => void;
}

function Player({ source, ranges, muted, still, onTime }: PlayerProps) {
  const [round, setRound] = useState(0);
  return (
    <>
      <CandidatePlayer
        key={round}
        url={source.playbackUrl}
        ranges={ranges}
        muted={muted}
        className={styles.player}
        onTime={onTime}
        onEnd={() => setRound(round + 1)}
      />
      {still !== null && <VideoStill src={source.playbackUrl} at={still} className={styles.player} />}
    </>
  );
}
